import { startProcess } from '#node/processes/start-process';

export const SHELL_COMMAND_TIMEOUT_MS = 5000;

/** Runs a tool of the system, and answers what it wrote. Fails when the tool does. */
export async function runSystemTool(
  program: string,
  args: readonly string[],
  env: Readonly<Record<string, string>> = {},
): Promise<string> {
  const { output, exitCode, stopped, error } = await startProcess([program, ...args], {
    cwd: process.cwd(),
    env: { ...process.env, ...env },
    label: 'shell integration',
    timeoutMs: SHELL_COMMAND_TIMEOUT_MS,
  }).outcome;
  if (exitCode === 0) return output;
  throw error ?? new Error(`${program} failed (${stopped ?? exitCode}): ${output.trim()}`);
}
