import { execFile, spawn } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** After this time a program that still runs has taken over what it was started for. */
const TAKEN_OVER_AFTER_MS = 3000;

/** Runs a program to its end, without a shell, and returns what it printed. */
export async function runProgram(
  program: string,
  args: readonly string[],
  options: { env?: Record<string, string>; timeoutMs?: number } = {},
): Promise<string> {
  const { stdout } = await run(program, args, {
    env: { ...process.env, ...options.env },
    timeout: options.timeoutMs ?? 30_000,
    windowsHide: true,
  });
  return stdout;
}

/**
 * Starts a program that opens something for the user, without a shell, and leaves it running.
 * Rejects when the program is missing or soon ends with a failure.
 */
export function launchProgram(
  program: string,
  args: readonly string[],
  options: { env?: Record<string, string>; verbatim?: boolean; anyExitCode?: boolean } = {},
): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      env: { ...process.env, ...options.env },
      detached: process.platform !== 'win32',
      stdio: 'ignore',
      windowsHide: true,
      windowsVerbatimArguments: options.verbatim ?? false,
    });
    const patience = setTimeout(() => {
      child.unref();
      resolve();
    }, TAKEN_OVER_AFTER_MS);
    child.once('error', (failure) => {
      clearTimeout(patience);
      reject(failure);
    });
    child.once('exit', (code) => {
      clearTimeout(patience);
      if (code === 0 || options.anyExitCode) resolve();
      else reject(new Error(`${program} ended with code ${code}.`));
    });
  });
}

/**
 * Runs a PowerShell script that finds its one argument in `$env:ORVANE_TARGET`, where nothing in
 * it can be taken for a command.
 */
export async function runPowerShell(script: string, target: string): Promise<string> {
  return runProgram(
    'powershell.exe',
    ['-NoProfile', '-NonInteractive', '-Command', `$ErrorActionPreference = 'Stop'; ${script}`],
    { env: { ORVANE_TARGET: target } },
  );
}
