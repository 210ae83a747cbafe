import { homedir } from 'node:os';

import { startProcess, type ProcessOutcome } from '#node/processes/start-process';

import { CANCELLED_MESSAGE } from '../install-progress';

const MAX_STDERR_CAPTURE = 8000;
const SHOWN_LINES = 4;

/** Runs a step of an installation to its end. A cancel ends it with everything that it started. */
export async function runProcess(
  command: string,
  args: readonly string[],
  signal: AbortSignal,
): Promise<void> {
  let stderr = '';
  const { exitCode, stopped, error } = await startProcess([command, ...args], {
    cwd: homedir(),
    label: 'installing Ollama',
    signal,
    onOutput(text, from) {
      if (from === 'stderr' && stderr.length < MAX_STDERR_CAPTURE) stderr += text;
    },
  }).outcome;
  if (stopped === 'cancelled') throw new Error(CANCELLED_MESSAGE);
  if (error) throw new Error(`Could not run the Ollama installer (${command}): ${error.message}`);
  if (exitCode === 0) return;
  const failure = `Ollama installer exited with code ${exitCode ?? 'unknown'}.`;
  const reported = stderr.trim().split(/\r?\n/).slice(-SHOWN_LINES).join('\n');
  throw new Error(reported ? `${failure}\n\n${reported}` : failure);
}

/** Asks a tool of the system about something. Its outcome is for the caller to judge. */
export function askTool(
  command: string,
  args: readonly string[],
  timeoutMs: number,
): Promise<ProcessOutcome> {
  const options = { cwd: homedir(), label: 'checking Ollama', timeoutMs };
  return startProcess([command, ...args], options).outcome;
}
