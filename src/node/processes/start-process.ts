import { spawn, type ChildProcess, type SpawnOptions } from 'node:child_process';

import { toError } from '#shared/errors';

import { boundedCapture, type BoundedCapture } from './bounded-capture';
import { endProcessTrees } from './end-process-trees';
import { trackChildProcess } from './process-trees';

/** A command line for the system's shell, or a program with its arguments. */
export type Command = string | readonly [program: string, ...args: string[]];

export interface ProcessOptions {
  readonly cwd: string;
  /** All variables of the process. Without them it gets those of this one. */
  readonly env?: NodeJS.ProcessEnv;
  /** Names the process in the list of those that end with this one: "agent command". */
  readonly label: string;
  readonly timeoutMs?: number;
  readonly signal?: AbortSignal;
  /** Ends the process when it writes more characters than this to one of its outputs. */
  readonly maxOutput?: number;
  /** Keeps the output for the outcome. */
  readonly capture?: BoundedCapture;
  readonly onOutput?: (text: string, from: 'stdout' | 'stderr') => void;
}

/** Why a process was ended from here: its time, its caller's signal, its output, or `stop()`. */
export type StopReason = 'timeout' | 'cancelled' | 'output' | 'stopped';

export interface ProcessOutcome {
  /** Both outputs in the order of arrival. */
  readonly output: string;
  /** Null when a signal ended the process, or when it did not start. */
  readonly exitCode: number | null;
  /** Set when the process did not end by itself. It may have left with any code. */
  readonly stopped?: StopReason;
  /** Why the process did not start. */
  readonly error?: Error;
}

export interface RunningProcess {
  readonly pid: number | undefined;
  /**
   * Never rejects: a process that fails, or does not even start, has an outcome too. One that was
   * stopped has it when everything that it started is gone.
   */
  readonly outcome: Promise<ProcessOutcome>;
  /** Ends the process with everything that it started. */
  stop(): void;
}

/** From the request to end until the kill. */
const STOP_GRACE_MS = 1000;
/** How long a process that has ended may leave its outputs open to others. */
const OPEN_OUTPUT_LIMIT_MS = 1000;

const OWN_GROUP = process.platform !== 'win32';
/** Programs of Windows write in the encoding of an old system until they are told another. */
const UTF8_FIRST = process.platform === 'win32' ? 'chcp 65001 >nul & ' : '';

/**
 * Starts a process that gets no input and ends with everything that it started: at its time-out, on
 * the caller's signal, and with this process.
 */
export function startProcess(command: Command, options: ProcessOptions): RunningProcess {
  const { signal, timeoutMs, maxOutput = Infinity, capture = boundedCapture() } = options;
  const notStarted = (outcome: Partial<ProcessOutcome>): RunningProcess => ({
    pid: undefined,
    outcome: Promise.resolve({ output: '', exitCode: null, ...outcome }),
    stop() {},
  });
  if (signal?.aborted) return notStarted({ stopped: 'cancelled' });

  let child: ChildProcess;
  try {
    child = launch(command, options);
  } catch (error) {
    // A command line that is too long, for one.
    return notStarted({ error: toError(error) });
  }
  const { pid } = child;
  trackChildProcess(child, options.label, { group: OWN_GROUP });

  let stopped: StopReason | undefined;
  let ending: Promise<unknown> | undefined;
  const stop = (reason: StopReason): void => {
    if (stopped || pid === undefined || child.exitCode !== null || child.signalCode) return;
    stopped = reason;
    ending = endProcessTrees([{ pid, group: OWN_GROUP }], STOP_GRACE_MS);
  };

  for (const from of ['stdout', 'stderr'] as const) {
    let written = 0;
    child[from]?.setEncoding('utf8').on('data', (text: string) => {
      capture.push(text);
      options.onOutput?.(text, from);
      written += text.length;
      if (written > maxOutput) stop('output');
    });
  }

  const cancel = () => stop('cancelled');
  signal?.addEventListener('abort', cancel, { once: true });
  const timer =
    timeoutMs === undefined ? undefined : setTimeout(stop, timeoutMs, 'timeout').unref();

  const { promise: outcome, resolve } = Promise.withResolvers<ProcessOutcome>();
  let error: Error | undefined;
  child.once('error', (reason) => (error = reason));
  child.once('exit', () => {
    const closing = setTimeout(() => closeOutputs(child), OPEN_OUTPUT_LIMIT_MS).unref();
    child.once('close', () => clearTimeout(closing));
  });
  child.once('close', async (code) => {
    clearTimeout(timer);
    signal?.removeEventListener('abort', cancel);
    // Whoever waits may start the next process in the same folder, or on the same port.
    await ending;
    resolve({ output: capture.text(), exitCode: error ? null : code, stopped, error });
  });
  return { pid, outcome, stop: () => stop('stopped') };
}

function launch(command: Command, { cwd, env }: ProcessOptions): ChildProcess {
  const how: SpawnOptions = {
    cwd,
    env,
    detached: OWN_GROUP,
    windowsHide: true,
    stdio: ['ignore', 'pipe', 'pipe'],
  };
  if (typeof command === 'string') return spawn(UTF8_FIRST + command, { ...how, shell: true });
  const [program, ...args] = command;
  return spawn(program, args, how);
}

/** Something that the process left behind still holds its outputs: nobody waits for that. */
function closeOutputs(child: ChildProcess): void {
  if (OWN_GROUP && child.pid !== undefined) {
    try {
      process.kill(-child.pid, 'SIGKILL');
    } catch {
      // It has left the group.
    }
  }
  child.stdout?.destroy();
  child.stderr?.destroy();
}
