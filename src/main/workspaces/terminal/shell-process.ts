import { spawn } from 'node:child_process';
import { constants } from 'node:os';

import type * as PseudoTerminals from '@lydell/node-pty';

import { endProcessTrees, hasChildren } from '#node/processes/end-process-trees';
import { trackProcessTree } from '#node/processes/process-trees';

import { createLogger } from '../../core/logger';
import { shellArguments } from './default-shell';

export type OutputStream = 'stdout' | 'stderr';

export interface ShellOptions {
  readonly shell: string;
  readonly cwd: string;
  readonly onOutput: (text: string, stream: OutputStream) => void;
  /** Called once, after the last output. */
  readonly onExit: (code: number | null, signal: string | null) => void;
}

/** A shell that runs for a terminal. */
export interface ShellProcess {
  /** False when it runs on plain pipes, without a screen of its own. */
  readonly pty: boolean;
  write(data: string): void;
  resize(cols: number, rows: number): void;
  /** Stops reading, so that whoever writes has to wait. */
  pause(): void;
  resume(): void;
  /** Whether something runs that the shell has started. */
  isBusy(): Promise<boolean>;
  /** Ends the shell with everything that it started. */
  end(): void;
}

const COLUMNS = 100;
const ROWS = 30;
const TERMINAL_TYPE = 'xterm-256color';
const END_GRACE_MS = 1000;
/** How long a shell that has ended may leave its pipes open to others. */
const OPEN_PIPE_LIMIT_MS = 200;
const OWN_GROUP = process.platform !== 'win32';

const logger = createLogger('terminal');

let facility: Promise<typeof PseudoTerminals | undefined> | undefined;

/** Loaded for the first terminal; what came of it counts for all. */
function loadPseudoTerminals() {
  return (facility ??= import('@lydell/node-pty').then(
    (loaded) => {
      logger.info('Terminals run in pseudo-terminal mode');
      return loaded;
    },
    (error: unknown) => {
      logger.warn('No pseudo-terminals here: terminals fall back to pipe mode', { error });
      return undefined;
    },
  ));
}

export async function startShell(options: ShellOptions): Promise<ShellProcess> {
  const pseudoTerminals = await loadPseudoTerminals();
  try {
    if (pseudoTerminals) return startInTerminal(pseudoTerminals, options);
  } catch (error) {
    logger.warn('PTY spawn failed — falling back to pipe mode.', { error });
  }
  return startOnPipes(options);
}

function startInTerminal(
  { spawn: spawnTerminal }: typeof PseudoTerminals,
  { shell, cwd, onOutput, onExit }: ShellOptions,
): ShellProcess {
  const terminal = spawnTerminal(shell, shellArguments(shell, true), {
    name: TERMINAL_TYPE,
    cols: COLUMNS,
    rows: ROWS,
    cwd,
    env: { ...process.env, TERM: TERMINAL_TYPE, COLORTERM: 'truecolor' },
  });
  const { pid } = terminal;
  const untrack = trackProcessTree(pid, 'terminal', { group: OWN_GROUP });
  terminal.onData((text) => onOutput(text, 'stdout'));
  terminal.onExit(({ exitCode, signal }) => {
    void endShell(pid).finally(untrack);
    onExit(exitCode, signalName(signal));
  });
  return {
    pty: true,
    write: (data) => terminal.write(data),
    resize: (cols, rows) => terminal.resize(cols, rows),
    pause: () => terminal.pause(),
    resume: () => terminal.resume(),
    isBusy: () => hasChildren(pid),
    end: () => void endShell(pid),
  };
}

function startOnPipes({ shell, cwd, onOutput, onExit }: ShellOptions): ShellProcess {
  const child = spawn(shell, shellArguments(shell, false), {
    cwd,
    env: { ...process.env, TERM: process.env['TERM'] ?? TERMINAL_TYPE },
    detached: OWN_GROUP,
    windowsHide: true,
  });
  const { pid, stdin, stdout, stderr } = child;
  const untrack = trackProcessTree(pid, 'terminal', { group: OWN_GROUP });
  stdout.setEncoding('utf8').on('data', (text: string) => onOutput(text, 'stdout'));
  stderr.setEncoding('utf8').on('data', (text: string) => onOutput(text, 'stderr'));
  // The shell may end while somebody types.
  stdin.on('error', () => {});
  child.on('error', (error) => {
    onOutput(`${error.message}\n`, 'stderr');
    logger.warn('Terminal shell error', { shell, error });
  });
  child.once('exit', () => {
    void endShell(pid).finally(untrack);
    const closing = setTimeout(() => {
      stdout.destroy();
      stderr.destroy();
    }, OPEN_PIPE_LIMIT_MS).unref();
    child.once('close', () => clearTimeout(closing));
  });
  child.once('close', onExit);
  return {
    pty: false,
    write(data) {
      if (!stdin.writable) throw new Error('Terminal input is closed.');
      stdin.write(data);
    },
    resize() {},
    pause() {
      stdout.pause();
      stderr.pause();
    },
    resume() {
      stdout.resume();
      stderr.resume();
    },
    isBusy: async () => pid !== undefined && (await hasChildren(pid)),
    end: () => void endShell(pid),
  };
}

/**
 * Ends a shell with its jobs, also those that outlived it: nobody could reach them any more.
 * Interactive shells ignore a request to end, but go when their terminal hangs up.
 */
async function endShell(pid: number | undefined): Promise<void> {
  if (pid !== undefined) {
    await endProcessTrees([{ pid, group: OWN_GROUP }], END_GRACE_MS, 'SIGHUP');
  }
}

function signalName(number: number | undefined): string | null {
  const [name] = Object.entries(constants.signals).find(([, code]) => code === number) ?? [];
  return name ?? null;
}
