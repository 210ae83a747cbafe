import type { Server } from 'node:http';
import { basename } from 'node:path';

import type { ProcessOutcome } from '#node/processes/start-process';
import { IPC_EVENTS } from '#shared/channels';
import { messageOf } from '#shared/errors';
import type { TaskRunState } from '#shared/records/task';

import { desktop } from '../../../desktop/desktop';
import { eventBus } from '../../core/event-bus';
import { createLogger } from '../../core/logger';
import { killTree } from './kill-tree';
import { waitForPort } from './ports';
import { startProjectProcess, type ProjectCommand } from './project-process';
import { detectListeningPort, detectUrl } from './server-address';
import { startStaticServer } from './static-server';

const MAX_LOG_LINES = 600;
const SHOWN_LINES = 40;
/** How long a server may take until it answers. */
export const SERVICE_READY_MS = 180_000;
const ANNOUNCED_PORT_MS = 5000;
/** Windows hear of new output this often. */
const OUTPUT_PAUSE_MS = 100;

const logger = createLogger('run-service');

export interface RunCommand extends Omit<ProjectCommand, 'onLines'> {
  /** A browser can show what it serves. */
  readonly web: boolean;
  /** Where it will answer, even if it prints nothing. */
  readonly probePort?: number;
}

/** One run of what a task made: a command, or a server for its pages. */
export class Run {
  /** All that was kept of the output, oldest first. */
  readonly lines: string[] = [];
  readonly #opensBrowser: boolean;
  readonly #taskId: string;
  #state: TaskRunState;
  #server: Server | undefined;
  #replaced = false;
  #news: NodeJS.Timeout | undefined;
  readonly #probed = new Set<number>();
  readonly #reached = Promise.withResolvers<void>();
  #ending: Promise<void> | undefined;

  constructor(taskId: string, label: string, opensBrowser: boolean) {
    this.#taskId = taskId;
    this.#opensBrowser = opensBrowser;
    this.#state = {
      taskId,
      status: 'starting',
      label,
      url: null,
      message: `Starting ${label}…`,
      startedAt: new Date().toISOString(),
      pid: null,
      logs: [],
    };
    this.#change({});
  }

  get state(): TaskRunState {
    return { ...this.#state, logs: this.lines.slice(-SHOWN_LINES) };
  }

  /** Resolves when it can be reached, which may never happen. */
  get reached(): Promise<void> {
    return this.#reached.promise;
  }

  get active(): boolean {
    return this.#state.status === 'starting' || this.#state.status === 'running';
  }

  /** It ended by itself, and not well. */
  get hasFailed(): boolean {
    return !this.#replaced && this.#state.status === 'failed';
  }

  /** Starts the command. What comes back resolves when it has ended, however it did. */
  startCommand({ web, probePort, ...command }: RunCommand): Promise<ProcessOutcome> {
    const { pid, outcome } = startProjectProcess({
      ...command,
      onLines: (lines) => this.#read(lines),
    });
    if (pid !== undefined) {
      this.#change({ status: 'running', message: `Running ${this.#state.label}…`, pid });
      if (web && probePort) void this.#probe(probePort, SERVICE_READY_MS);
    }
    return outcome.then((result) => {
      this.#finish(result);
      return result;
    });
  }

  /** Resolves once the pages can be seen, or the state says why they cannot. */
  async startStatic(serveDir: string, port: number): Promise<void> {
    try {
      const { server, url } = await startStaticServer(serveDir, port);
      if (this.#replaced) {
        closeServer(server);
        return;
      }
      this.#server = server;
      this.lines.push(`Static server listening on ${url}`);
      const message = `Serving ${basename(serveDir) || 'site'} at ${url}`;
      this.#change({ status: 'running', url, message });
      this.open();
    } catch (error) {
      const message = `Could not start static server: ${messageOf(error)}`;
      this.#change({ status: 'failed', message });
    }
  }

  /** Shows it in the user's browser, once it can be reached. */
  open(): void {
    const { url } = this.#state;
    if (!url) return;
    // The rest of the address is a key to what it shows.
    const details = { taskId: this.#taskId, origin: new URL(url).origin };
    desktop()
      .system.openAddress(url)
      .then(() => logger.info('Opened task preview in browser', details))
      .catch((error: unknown) => logger.warn('Could not open browser', { ...details, error }));
  }

  /** Ends it with everything that it started. Nothing is told of it after that. */
  end(): Promise<void> {
    return (this.#ending ??= this.#end());
  }

  async #end(): Promise<void> {
    const { pid } = this.#state;
    if (this.active) this.#change({ status: 'stopped', message: 'Stopped.', pid: null });
    this.#replaced = true;
    clearTimeout(this.#news);
    if (this.#server) closeServer(this.#server);
    if (pid) await killTree(pid);
  }

  #change(change: Partial<TaskRunState>): void {
    clearTimeout(this.#news);
    this.#news = undefined;
    this.#state = { ...this.#state, ...change };
    if (!this.#replaced) eventBus.publish(IPC_EVENTS.taskRun, this.state);
  }

  #read(lines: readonly string[]): void {
    this.lines.push(...lines);
    this.lines.splice(0, this.lines.length - MAX_LOG_LINES);
    const text = lines.join('\n');
    const url = detectUrl(text);
    const port = detectListeningPort(text);
    if (url) this.#reach(url);
    else if (port) void this.#probe(port, ANNOUNCED_PORT_MS);
    this.#news ??= setTimeout(() => this.#change({}), OUTPUT_PAUSE_MS).unref();
  }

  async #probe(port: number, timeoutMs: number): Promise<void> {
    if (this.#probed.has(port)) return;
    this.#probed.add(port);
    const isWanted = () => this.active && !this.#replaced && !this.#state.url;
    const answers = await waitForPort(port, timeoutMs, isWanted);
    this.#probed.delete(port);
    if (answers && isWanted()) this.#reach(`http://localhost:${port}`);
  }

  /** The first address counts. */
  #reach(url: string): void {
    if (this.#state.url || this.#replaced) return;
    this.#change({ url, message: `Running at ${url}` });
    this.#reached.resolve();
    if (this.#opensBrowser) this.open();
  }

  #finish({ exitCode, error }: ProcessOutcome): void {
    const { url, pid } = this.#state;
    if (error) {
      const message = pid ? error.message : `Could not start: ${error.message}`;
      this.#change({ status: 'failed', message, pid: null });
    } else if (exitCode && !url) {
      this.#change({
        status: 'failed',
        message: `Process exited with code ${exitCode}.`,
        pid: null,
      });
    } else this.#change({ status: 'stopped', message: 'Process exited.', pid: null });
  }
}

function closeServer(server: Server): void {
  server.close();
  server.closeAllConnections();
}
