import { existsSync } from 'node:fs';
import { setTimeout as delay } from 'node:timers/promises';

import type { ProcessOutcome } from '#node/processes/start-process';
import type { TaskRunState } from '#shared/records/task';
import { errorLines } from '#shared/text/error-lines';

import { recordAudit } from '../../audit/audit';
import { effectiveWorkspaceDir } from '../../tasks/task-workspace';
import type { CommandPlan } from './command-plan';
import { freePort } from './ports';
import { resolveProjectRoot } from './project-folder';
import { Run, SERVICE_READY_MS } from './run';
import { resolveRunPlan, type RunPlan } from './run-plan';

/** A server, an API or a worker that an agent starts for its task. */
export interface ServiceStartOptions {
  readonly command: string;
  readonly cwd: string;
  readonly label?: string;
  /** Where it will listen. */
  readonly port?: number;
  readonly env?: Readonly<Record<string, string>>;
  readonly readyTimeoutMs?: number;
  /** Ends the service if it fires before the service can be reached. */
  readonly signal?: AbortSignal;
}

export interface ServiceStartResult {
  /** Both "ready" and "running" mean that it goes on after the answer. */
  readonly status: 'ready' | 'running' | 'exited' | 'failed';
  readonly url: string | null;
  readonly port: number | null;
  readonly exitCode: number | null;
  readonly pid: number | null;
  readonly logs: readonly string[];
  readonly message: string;
}

export interface StartCommandSuggestion {
  readonly command: string;
  readonly cwd: string;
  readonly port?: number;
  readonly label: string;
}

const LAST_LINES = 40;
const LINES_WITHOUT_ERRORS = 60;
const LABEL_LENGTH = 80;

const NOTHING_TO_RUN =
  'Nothing runnable was detected in this task’s output (no web entry point or run script). Open the folder to inspect it.';

/** The run of each task that has one. */
const running = new Map<string, Run>();
const failures = new Map<string, string>();
/** What the user has asked for and what is not there yet: a second click gets the same. */
const starting = new Map<string, Promise<TaskRunState>>();

/** Starts what tasks made, so that the user or an agent can try it. A task has one run at most. */
export const runService = {
  list: (): TaskRunState[] => [...running.values()].map((run) => run.state),
  /** The end of what the user's last run of the project wrote, when it failed. */
  lastFailure: (taskId: string): string | undefined => failures.get(taskId),
  status: (taskId: string): TaskRunState | null => running.get(taskId)?.state ?? null,

  /** Starts the task's project and shows it in the browser. One that runs already is only shown. */
  async run(taskId: string): Promise<TaskRunState> {
    const pending = starting.get(taskId);
    if (pending) return pending;
    const current = running.get(taskId);
    if (current?.active) {
      current.open();
      return current.state;
    }
    const start = startProject(taskId).finally(() => starting.delete(taskId));
    starting.set(taskId, start);
    return start;
  },

  async stop(taskId: string): Promise<void> {
    await starting.get(taskId)?.catch(() => {});
    const run = running.get(taskId);
    if (!run) return;
    await run.end();
    forget(taskId, run);
    recordAudit({ action: 'Task Run Stopped', newValue: { taskId } });
  },

  /**
   * Starts a command that keeps running, in place of the task's current run, and waits until it can
   * be reached, has ended or has had its time.
   */
  async startService(taskId: string, options: ServiceStartOptions): Promise<ServiceStartResult> {
    const { command, cwd, port, env, signal, readyTimeoutMs = SERVICE_READY_MS } = options;
    await runService.stop(taskId);
    const label = options.label?.trim() || command.slice(0, LABEL_LENGTH);
    const run = register(taskId, label, false);
    recordAudit({ action: 'Task Service Started', newValue: { taskId, command } });
    const end = run.startCommand({ command, cwd, port, env, web: true, probePort: port });
    void end.then(() => forget(taskId, run));
    const late = new AbortController();
    const giveUp = () => void run.end();
    if (signal?.aborted) giveUp();
    signal?.addEventListener('abort', giveUp, { once: true });
    const outcome = await Promise.race([
      end,
      run.reached,
      delay(readyTimeoutMs, undefined, { ref: false, signal: late.signal }),
    ]);
    signal?.removeEventListener('abort', giveUp);
    late.abort();
    return describeService(run, port, outcome);
  },

  /** The command that `run` would start; null when there is none, or only pages to serve. */
  async suggestStartCommand(workspaceDir: string): Promise<StartCommandSuggestion | null> {
    const port = await freePort();
    const plan = existsSync(workspaceDir) ? findPlan(workspaceDir, port) : null;
    if (plan?.kind !== 'command') return null;
    const { command, cwd, label } = plan;
    return { command, cwd, label, port: probePort(plan, port) };
  },

  /** Ends every run without waiting for it. */
  disposeAll(): void {
    for (const run of running.values()) void run.end();
    running.clear();
  },
};

async function startProject(taskId: string): Promise<TaskRunState> {
  const workspace = effectiveWorkspaceDir(taskId);
  if (!existsSync(workspace)) throw new Error('This task has no workspace to run yet.');
  // The last run may still be ending, and hold the port that this one needs.
  await running.get(taskId)?.end();
  const port = await freePort();
  const plan = findPlan(workspace, port);
  if (!plan) throw new Error(NOTHING_TO_RUN);

  const run = register(taskId, plan.label, true);
  recordAudit({ action: 'Task Run', newValue: { taskId, label: plan.label } });
  if (plan.kind === 'static') {
    await run.startStatic(plan.serveDir, port);
  } else {
    const { command, cwd, web, usePortEnv } = plan;
    const told = usePortEnv ? port : undefined;
    const end = run.startCommand({
      command,
      cwd,
      web,
      port: told,
      probePort: probePort(plan, port),
    });
    void end.then(() => {
      if (run.hasFailed) {
        failures.set(taskId, [...lastWords(run.lines), run.state.message].join('\n'));
      }
      forget(taskId, run);
    });
  }
  return run.state;
}

const findPlan = (workspace: string, port: number): RunPlan | null =>
  resolveRunPlan(resolveProjectRoot(workspace), port);

/** Where the project will listen, as far as that is known. */
const probePort = ({ expectedPort, usePortEnv }: CommandPlan, port: number): number | undefined =>
  expectedPort ?? (usePortEnv ? port : undefined);

/** Ends the run before, if there still is one, so that it says nothing over the new one. */
function register(taskId: string, label: string, opensBrowser: boolean): Run {
  void running.get(taskId)?.end();
  failures.delete(taskId);
  const run = new Run(taskId, label, opensBrowser);
  running.set(taskId, run);
  return run;
}

/** A newer run of the task stays. */
function forget(taskId: string, run: Run): void {
  if (running.get(taskId) === run) running.delete(taskId);
}

function describeService(
  { state, lines }: Run,
  port: number | undefined,
  outcome: ProcessOutcome | void,
): ServiceStartResult {
  const { url, message, pid = null } = state;
  const gone = { url: null, port: null, pid: null, exitCode: null };
  if (outcome?.error) return { ...gone, status: 'failed', logs: lastWords(lines), message };
  if (outcome && !url) {
    const { exitCode } = outcome;
    return {
      ...gone,
      status: exitCode === 0 ? 'exited' : 'failed',
      exitCode,
      logs: lastWords(lines),
      message: `The process exited with code ${exitCode ?? 'unknown'} before it became reachable.`,
    };
  }
  return {
    status: url ? 'ready' : 'running',
    url,
    port: url ? Number(new URL(url).port) || null : (port ?? null),
    exitCode: null,
    pid,
    logs: lastWords(lines),
    message: url ? `Running at ${url}` : STILL_RUNNING,
  };
}

const STILL_RUNNING =
  'Still running, but no address was detected yet — it may still be starting, or it is not a network service.';

/** What an agent needs to see of the output. */
function lastWords(lines: readonly string[]): string[] {
  const errors = errorLines(lines);
  if (errors.length === 0) return lines.slice(-LINES_WITHOUT_ERRORS);
  const others = lines.slice(-LAST_LINES).filter((line) => !errors.includes(line));
  return [...errors, '--- last lines ---', ...others];
}
