/*
 * Runs one command line in a folder and gives back its output and exit code. Blank and overlong
 * commands throw before a process starts, while a command that fails or is stopped comes back as a
 * result. Output gathers through onOutput while the process runs, and is cut once it has ended.
 */
import { startProcess, type ProcessOutcome } from '#node/processes/start-process';
import type { TerminalRunResult } from '#shared/records/workspace';
import { startOf } from '#shared/text/start-of';

const MAX_COMMAND_LENGTH = 2000;
const TIME_LIMIT_MS = 120_000;
/** Of each output. More of it ends the command. */
const MAX_OUTPUT = 512_000;

/** Runs one command line in a folder. However it goes, the answer tells about it. */
export async function runCommand(cwd: string, commandLine: string): Promise<TerminalRunResult> {
  const command = commandLine.trim();
  if (!command) throw new Error('Enter a terminal command to run.');
  if (command.length > MAX_COMMAND_LENGTH) throw new Error('Terminal command is too long.');

  const output = { stdout: '', stderr: '' };
  const outcome = await startProcess(command, {
    cwd,
    label: 'workspace command',
    timeoutMs: TIME_LIMIT_MS,
    maxOutput: MAX_OUTPUT,
    capture: { push() {}, text: () => '' },
    onOutput(text, from) {
      // One letter over the limit tells that there was more.
      output[from] += text.slice(0, MAX_OUTPUT + 1 - output[from].length);
    },
  }).outcome;
  // A command that was stopped never reports 0: its missing or zero code becomes 1. timedOut is
  // true for the output limit as well as for the time limit.
  const hasEnded = outcome.exitCode !== null && !outcome.stopped;
  return {
    command,
    cwd,
    stdout: cut(output.stdout),
    stderr: cut(output.stderr) || (hasEnded ? '' : whyItFailed(outcome)),
    exitCode: hasEnded ? (outcome.exitCode ?? 1) : outcome.exitCode || 1,
    timedOut: outcome.stopped !== undefined,
  };
}

function cut(text: string): string {
  // Exactly MAX_OUTPUT letters pass unchanged; the single letter kept beyond them brings the note.
  return text.length > MAX_OUTPUT ? `${startOf(text, MAX_OUTPUT)}\n\n[output truncated]` : text;
}

function whyItFailed({ error, stopped }: ProcessOutcome): string {
  if (error) return error.message;
  if (stopped === 'timeout') return `The command was ended after ${TIME_LIMIT_MS / 1000} seconds.`;
  if (stopped === 'output') return 'The command was ended because it wrote too much.';
  return 'The command was ended by a signal.';
}
