import { isAbsolute, join } from 'node:path';

import { startProcess, type ProcessOutcome } from '#node/processes/start-process';
import { nativeEnvironment } from '#node/toolchains/toolchain-path';
import type { RunSettings, StepContext } from '#shared/workflow/step-context';

import { buildStorage } from '../../../toolchains/build-storage';
import { installedToolchains } from '../../../toolchains/installed-toolchains';
import { detectListeningPort, detectUrl } from '../../../workspaces/run/server-address';
import { commandOutputForAgent } from './command-output';
import { endLeftBehind } from './left-behind';

const MAX_OUTPUT = 16 * 1024 * 1024;
const FOREGROUND_SERVER_GRACE_MS = 15_000;
const SERVER_WATCH_CHARS = 8000;

/** These come to an end, even if they start a server on the way. */
const VERIFICATION_COMMAND =
  /\b(?:tests?|verify|(?:type-?)?check|build|install|package|compile|lint|e2e|spec|ci|pytest|jest|vitest|playwright|cypress|mocha)\b/i;

export const isVerificationCommand = (command: string): boolean =>
  VERIFICATION_COMMAND.test(command);

const FOREGROUND_SERVER_NOTE =
  'This command started a server that keeps running, so it was stopped here: run_command waits for a command to exit. It built and started successfully. To run the app, start it again with run_command and "background": true (it then keeps running and you can check it with fetch_url on its localhost address).';

const LEFT_BEHIND_NOTE =
  '[what this command left running in the background was stopped. To keep a service running, start it with run_command and "background": true.]';

const timeoutNote = (timeoutMs: number): string =>
  `[timed out after ${Math.round(timeoutMs / 1000)}s — the command was stopped. If it is a long first build or download, it may pass when run again; if it waits for input or runs a server, it never ends on its own.]`;

export type OutputListener = (text: string) => void;

/** Of a command that only checks something. It is no server, whatever it writes. */
export interface CheckOptions {
  readonly env: Readonly<Record<string, string>>;
}

/** Runs a command line on this machine. The answer is what it wrote, with its exit code at the end. */
export async function runCommandNative(
  command: string,
  cwd: string,
  { settings, signal, workspaceDir }: StepContext,
  timeoutMs: number,
  onOutput: OutputListener,
  check?: CheckOptions,
): Promise<string> {
  const comesToEnd = !!check || isVerificationCommand(command);
  const watch = comesToEnd ? undefined : watchForServer(() => running.stop());
  // What Python compiles is not to stand among the changes of the user's repository.
  const storage = await buildStorage(workspaceDir);
  const running = startProcess(command, {
    cwd,
    env: nativeEnvironment(
      { PYTHONPYCACHEPREFIX: join(storage, 'python-cache'), ...check?.env },
      toolchainFolders(settings),
    ),
    label: 'agent command',
    timeoutMs,
    signal,
    maxOutput: MAX_OUTPUT,
    onOutput(text) {
      onOutput(text);
      watch?.read(text);
    },
  });
  const outcome = await running.outcome;
  watch?.end();
  const output = outcome.output.trim() || outcome.error?.message || '(no output)';
  const hasLeft = await endLeftBehind(running.pid);
  const note = noteOn(outcome, timeoutMs) || (hasLeft ? LEFT_BEHIND_NOTE : '');
  return `${commandOutputForAgent(output)}${note && `\n\n${note}`}\n[exit ${exitCodeOf(outcome)}]`;
}

function noteOn({ stopped }: ProcessOutcome, timeoutMs: number): string {
  if (stopped === 'stopped') return FOREGROUND_SERVER_NOTE;
  if (stopped === 'timeout') return timeoutNote(timeoutMs);
  if (stopped === 'output') return '[stopped: the command wrote more than 16 MiB]';
  return '';
}

/** A process that was asked to end may say that all went well. Only a server that started did. */
function exitCodeOf({ stopped, exitCode }: ProcessOutcome): number {
  if (stopped === 'stopped') return 0;
  return stopped ? exitCode || 1 : (exitCode ?? 1);
}

/** Calls back when a command has told where it listens, and goes on all the same. */
function watchForServer(found: () => void) {
  let recent = '';
  let timer: NodeJS.Timeout | undefined;
  return {
    read(text: string): void {
      recent = (recent + text).slice(-SERVER_WATCH_CHARS);
      if (!detectUrl(recent) && detectListeningPort(recent) === null) return;
      clearTimeout(timer);
      timer = setTimeout(found, FOREGROUND_SERVER_GRACE_MS).unref();
    },
    end: () => clearTimeout(timer),
  };
}

/** The folders of toolchains that come before those of the machine: the run's own first. */
export const toolchainFolders = (settings: RunSettings): string[] => [
  ...[settings.toolchainNodePath, settings.toolchainPythonPath, settings.toolchainJavaPath]
    .map((folder) => folder?.trim() ?? '')
    .filter(isAbsolute),
  ...installedToolchains(),
];
