import { withoutTerminalOrders } from '#node/printable-text';
import { boundedCapture } from '#node/processes/bounded-capture';
import { startProcess } from '#node/processes/start-process';
import { findOnPath, nativeEnvironment } from '#node/toolchains/toolchain-path';

/** The newest characters that are kept of each of the two outputs. */
const MAX_OUTPUT = 16 * 1024 * 1024;

export interface NativeCommand {
  readonly command: string;
  readonly cwd: string;
  readonly timeoutMs: number;
  readonly env?: Readonly<Record<string, string>>;
  /** Folders that come first in the search path. */
  readonly toolchainPaths?: readonly string[];
  readonly signal?: AbortSignal;
}

/** Runs a command line with the tools of this machine. It never fails: a problem is a result. */
export async function execCommand(run: NativeCommand): Promise<{ ok: boolean; output: string }> {
  const written = {
    stdout: boundedCapture(0, MAX_OUTPUT),
    stderr: boundedCapture(0, MAX_OUTPUT),
  };
  const { outcome } = startProcess(run.command, {
    cwd: run.cwd,
    env: nativeEnvironment(run.env, run.toolchainPaths),
    label: 'build command',
    timeoutMs: run.timeoutMs,
    signal: run.signal,
    capture: { push() {}, text: () => '' },
    onOutput: (text, from) => written[from].push(text),
  });
  const { exitCode, stopped, error } = await outcome;
  const end =
    error?.message ??
    (stopped === 'timeout' ? `Stopped after ${Math.round(run.timeoutMs / 60_000)} minutes.` : '');
  const output = `${written.stdout.text()}${written.stderr.text()}\n${end}`;
  return {
    ok: exitCode === 0 && !stopped,
    output: withoutTerminalOrders(output).trim(),
  };
}

export const commandAvailable = (
  tool: string,
  env: NativeCommand['env'],
  toolchainPaths: NativeCommand['toolchainPaths'],
): boolean => findOnPath(tool, nativeEnvironment(env, toolchainPaths)) !== undefined;
