import { withoutTerminalOrders } from '#node/printable-text';
import { boundedCapture } from '#node/processes/bounded-capture';
import { startProcess, type Command } from '#node/processes/start-process';
import { nativeEnvironment } from '#node/toolchains/toolchain-path';

/** The newest characters of a process's output are kept. */
export const MAX_OUTPUT_CHARS = 16 * 1024 * 1024;
const MAX_LINE_CHARS = 500;
const CANCELLED = 'Command cancelled.';

export interface ProcessResult {
  /** Whether the process left with code 0. */
  readonly ok: boolean;
  /** What it wrote, and at the end why it did not end by itself. */
  readonly output: string;
  /** Only when it did. */
  readonly exitCode?: number;
}

export interface ProcessRun {
  readonly cwd: string;
  readonly timeoutMs: number;
  /** Laid over the environment of a project's commands. */
  readonly env?: Readonly<Record<string, string>>;
  /** Gets the last line of each piece of output. */
  readonly progress?: (line: string) => void;
  readonly signal?: AbortSignal;
}

/** Runs a program to its end. It never fails: every problem is a result. */
export async function runProcess(
  command: Command,
  { cwd, timeoutMs, env, progress, signal }: ProcessRun,
): Promise<ProcessResult> {
  const { outcome } = startProcess(command, {
    cwd,
    env: nativeEnvironment(env),
    label: 'sandbox',
    timeoutMs,
    signal,
    capture: boundedCapture(0, MAX_OUTPUT_CHARS),
    onOutput(text) {
      const line = withoutTerminalOrders(text).trim().split(/\r?\n/).at(-1);
      if (line) progress?.(line.slice(0, MAX_LINE_CHARS));
    },
  });
  const { output: written, exitCode, stopped, error } = await outcome;
  const output = withoutTerminalOrders(written);
  const cut =
    stopped === 'timeout' ? `Command timed out after ${Math.round(timeoutMs / 1000)}s.` : CANCELLED;
  const end = error?.message ?? (stopped && cut);
  if (end) return { ok: false, output: `${output}\n${end}`.trim() };
  return { ok: exitCode === 0, output: output.trim(), exitCode: exitCode ?? 1 };
}
