import { stripVTControlCharacters } from 'node:util';

import { startProcess } from '#node/processes/start-process';
import { findOnPath, nativeEnvironment } from '#node/toolchains/toolchain-path';

/** For each of the two outputs. */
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
  const written = { stdout: '', stderr: '' };
  const { outcome } = startProcess(run.command, {
    cwd: run.cwd,
    env: nativeEnvironment(run.env, run.toolchainPaths),
    label: 'build command',
    timeoutMs: run.timeoutMs,
    signal: run.signal,
    maxOutput: MAX_OUTPUT,
    capture: { push() {}, text: () => '' },
    onOutput: (text, from) => void (written[from] += text),
  });
  const { exitCode, stopped, error } = await outcome;
  const output = `${written.stdout}${written.stderr}${error?.message ?? ''}`;
  return {
    ok: exitCode === 0 && !stopped,
    output: stripVTControlCharacters(output).trim(),
  };
}

export const commandAvailable = (
  tool: string,
  env: NativeCommand['env'],
  toolchainPaths: NativeCommand['toolchainPaths'],
): boolean => findOnPath(tool, nativeEnvironment(env, toolchainPaths)) !== undefined;
