import { fork, type ChildProcess } from 'node:child_process';
import { join } from 'node:path';

import { endProcessTrees } from '#node/processes/end-process-trees';
import { trackChildProcess, trackProcessTree } from '#node/processes/process-trees';
import type { WorkerOperation } from '#shared/worker-calls/operations';
import {
  WORKER_CALL_CANCELLED,
  WORKER_CANCEL,
  WORKER_READY,
  type WorkerCancel,
  type WorkerName,
  type WorkerProcesses,
  type WorkerProgress,
  type WorkerReply,
  type WorkerRequest,
} from '#shared/worker-protocol';

import { desktopIfAny } from '../../desktop/desktop';
import { generateWorkerCallId } from '../core/generate-id';
import { createLogger } from '../core/logger';
import { isWorkerCrash, WorkerCrash } from './worker-crash';

const READY_TIMEOUT_MS = 30_000;
const DEFAULT_CALL_TIMEOUT_MS = 300_000;
/** How soon a worker that runs no processes has to say that a cancelled call is over. */
const STOP_ANSWER_MS = 500;
/** What a worker gets to end a call that nobody waits for any more. */
const STOP_LIMIT_MS = 30_000;
const FORCED_KILL_DELAY_MS = 10_000;
/** What the client of a container engine gets to end its container. */
const LEFT_GRACE_MS = 1000;

const logger = createLogger('worker-pool');

export interface WorkerCallOptions {
  /** How long the worker may be silent; five minutes unless the caller says otherwise. */
  readonly timeoutMs?: number;
  readonly signal?: AbortSignal;
  readonly onProgress?: (message: string, percent?: number) => void;
}

interface PendingCall {
  succeed(result: unknown): void;
  fail(error: Error): void;
  progress(progress: WorkerProgress): void;
}

/** One run of a worker program, with the calls that it works on. */
export class WorkerProcess {
  readonly #name: WorkerName;
  readonly #onEnd: (crashed: boolean) => void;
  readonly #child: ChildProcess;
  readonly #pending = new Map<string, PendingCall>();
  #processes: WorkerProcesses['processes'] = [];
  #forgetProcesses: readonly (() => void)[] = [];
  readonly #ready = Promise.withResolvers<void>();
  readonly #readyTimer: NodeJS.Timeout;
  #ended = false;
  #channelFailed = false;

  /** `onEnd` hears once that the process takes no more calls, and whether it crashed. */
  constructor(name: WorkerName, onEnd: (crashed: boolean) => void) {
    this.#name = name;
    this.#onEnd = onEnd;
    this.#child = start(name);
    trackChildProcess(this.#child, `worker:${name}`);
    // Each caller learns of a failed start by waiting for it.
    this.#ready.promise.catch(() => {});
    this.#readyTimer = setTimeout(() => {
      logger.error(`worker "${name}" did not signal ready within ${READY_TIMEOUT_MS}ms — killing`);
      this.dismiss(new Error(`Worker "${name}" ready timeout`));
    }, READY_TIMEOUT_MS).unref();

    this.#child.on('message', (message: WorkerReply | WorkerProcesses) => {
      if ('processes' in message) this.#follow(message.processes);
      else this.#receive(message);
    });
    this.#child.on('exit', (code, signal) => {
      logger.warn(`worker "${name}" exited`, { code, signal });
      const cause = signal ? ` (signal ${signal})` : '';
      this.#end(new WorkerCrash(`Worker ${name} exited with code ${code}${cause}`), true);
    });
    this.#child.on('error', (error) => {
      logger.error(`worker "${name}" error`, { error });
      this.#end(new WorkerCrash(error.message, { cause: error }), true);
    });
  }

  /** Resolves when the worker takes calls. */
  get ready(): Promise<void> {
    return this.#ready.promise;
  }

  /** False as soon as a call could not reach the worker any more. */
  get connected(): boolean {
    return this.#child.connected && !this.#ended && !this.#channelFailed;
  }

  call(type: WorkerOperation, payload: unknown, options: WorkerCallOptions): Promise<unknown> {
    const { timeoutMs = DEFAULT_CALL_TIMEOUT_MS, signal, onProgress } = options;
    if (signal?.aborted) return Promise.reject(new Error('Worker call aborted before start'));
    const name = this.#name;
    const id = generateWorkerCallId();
    const { promise, resolve, reject } = Promise.withResolvers<unknown>();

    const forget = () => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', cancel);
      this.#pending.delete(id);
    };
    const succeed = (result: unknown) => {
      forget();
      resolve(result);
    };
    const fail = (error: Error) => {
      forget();
      reject(error);
    };
    const giveUp = (message: string) => {
      forget();
      this.#awaitStop(id, type, () => reject(new Error(message)));
      this.#send({ id, type: WORKER_CANCEL }, () => {});
    };
    const cancel = () => giveUp(WORKER_CALL_CANCELLED);

    // Callers tell an operation that never said anything from one that fell silent.
    const silent = `Worker ${name} call "${type}" timed out after ${timeoutMs}ms`;
    const fellSilent = `Worker ${name} call timed out after ${timeoutMs}ms without progress`;
    let timer = setTimeout(giveUp, timeoutMs, silent);
    const progress = ({ message, percent }: WorkerProgress) => {
      clearTimeout(timer);
      timer = setTimeout(giveUp, timeoutMs, fellSilent);
      onProgress?.(message, percent);
    };

    signal?.addEventListener('abort', cancel, { once: true });
    this.#pending.set(id, { succeed, fail, progress });
    try {
      this.#send({ id, type, payload }, (reason) => {
        fail(new WorkerCrash(`Worker ${name}: IPC send error: ${reason}`));
        // Nobody can reach this process any more. Its exit counts as the crash.
        this.#channelFailed = true;
        void this.#kill();
      });
    } catch (error) {
      // The payload is no plain data.
      forget();
      throw error;
    }
    return promise;
  }

  /**
   * Says when a cancelled call is over. While processes of the worker run, that is when the worker
   * has ended the call: the caller may start the same work in the same folder next. A worker that is
   * stuck does not even read that it may stop. It is ended, and a new one gets its other calls.
   */
  #awaitStop(id: string, type: WorkerOperation, tell: () => void): void {
    const answer = setTimeout(() => {
      if (this.#processes.length === 0) tell();
    }, STOP_ANSWER_MS);
    const timer = setTimeout(() => {
      logger.warn(`worker "${this.#name}" is stuck in "${type}" — killing`);
      this.dismiss(new WorkerCrash(`Worker ${this.#name} was stuck in "${type}"`));
    }, STOP_LIMIT_MS).unref();
    const stopped = () => {
      clearTimeout(answer);
      clearTimeout(timer);
      this.#pending.delete(id);
      tell();
    };
    this.#pending.set(id, { succeed: stopped, fail: stopped, progress() {} });
  }

  /** Ends the process, which does not count as a crash then, and fails its calls with the error. */
  dismiss(error: Error): void {
    this.#end(error, false);
    void this.#kill();
  }

  /** What the worker started ends with this process too, whatever becomes of the worker. */
  #follow(processes: WorkerProcesses['processes']): void {
    for (const forget of this.#forgetProcesses) forget();
    this.#processes = processes;
    this.#forgetProcesses = processes.map(({ pid, label, ...details }) =>
      trackProcessTree(pid, label, details),
    );
  }

  /** Quickly: the worker that takes the calls over may start the same commands. */
  async #endProcesses(): Promise<void> {
    await endProcessTrees(this.#processes, LEFT_GRACE_MS);
    this.#follow([]);
  }

  #receive(reply: WorkerReply): void {
    if (reply.id === WORKER_READY) {
      clearTimeout(this.#readyTimer);
      this.#ready.resolve();
      return;
    }
    const call = this.#pending.get(reply.id);
    if (!reply.ok) call?.fail(new Error(reply.error.message));
    else if (reply.progress) call?.progress(reply.result);
    else call?.succeed(reply.result);
  }

  #send(message: WorkerRequest | WorkerCancel, onFailure: (reason: string) => void): void {
    if (!this.#child.connected) onFailure('IPC channel is not connected');
    else this.#child.send(message, (error) => error && onFailure(error.message));
  }

  /** Its calls fail as soon as nothing runs for them any more. */
  #end(error: Error, crashed: boolean): void {
    clearTimeout(this.#readyTimer);
    this.#ready.reject(error);
    if (isWorkerCrash(error)) error.wasShared = this.#pending.size > 1;
    const failCalls = () => {
      for (const call of this.#pending.values()) call.fail(error);
    };
    if (this.#processes.length > 0) void this.#endProcesses().finally(failCalls);
    else failCalls();
    if (this.#ended) return;
    this.#ended = true;
    this.#onEnd(crashed);
  }

  /** What the worker started goes with it. */
  async #kill(): Promise<void> {
    const { pid } = this.#child;
    if (pid === undefined) return;
    const forced = await endProcessTrees([{ pid, group: false }], FORCED_KILL_DELAY_MS);
    if (forced) logger.warn(`worker "${this.#name}" did not exit after SIGTERM; sending SIGKILL`);
  }
}

function start(name: WorkerName): ChildProcess {
  const folder = desktopIfAny()?.app.folder ?? process.cwd();
  return fork(join(folder, 'dist/app/workers', `${name}.js`), [], {
    env: { ...process.env, ORVANE_WORKER: name },
    // Trusts the system's root certificates as this process does, and reads them on first use.
    execArgv: ['--use-system-ca'],
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    // Large files hold up this process several times shorter than as JSON text.
    serialization: 'advanced',
    windowsHide: true,
  });
}
