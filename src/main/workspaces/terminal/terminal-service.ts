import { mkdir } from 'node:fs/promises';

import { IPC_EVENTS } from '#shared/channels';
import type { Terminal } from '#shared/records/workspace';

import { desktopIfAny } from '../../../desktop/desktop';
import { eventBus } from '../../core/event-bus';
import { Id } from '../../core/ids';
import { createLogger } from '../../core/logger';
import { effectiveWorkspaceDir } from '../../tasks/task-workspace';
import { refuseMissingFolder } from '../files/missing-folder';
import { defaultShell } from './default-shell';
import { startShell, type OutputStream, type ShellProcess } from './shell-process';

/** Output is collected for this long, and then sent at once. */
const OUTPUT_FLUSH_MS = 50;
/** With so many characters it does not wait any longer. */
const FULL_BATCH = 500_000;
/**
 * A program has to wait while a window has this much still to take: everything else that the window
 * is told comes after it.
 */
const MAX_BACKLOG = 1_000_000;
const BACKLOG_CHECK_MS = 5;

interface Session {
  readonly taskId: string;
  readonly terminalId: string;
  readonly cwd: string;
  readonly pendingOutput: Record<OutputStream, string>;
  flushTimer?: NodeJS.Timeout;
  process?: ShellProcess;
}

type Done = { readonly ok: true };

const logger = createLogger('terminal');
const sessions = new Map<string, Session>();

/** Shells in the workspaces of tasks. Their output and their end are told as events. */
export const terminalService = {
  async create(taskId: string): Promise<Terminal> {
    await refuseMissingFolder(taskId);
    const cwd = effectiveWorkspaceDir(taskId);
    await mkdir(cwd, { recursive: true });
    const shell = defaultShell();
    const terminalId = Id.terminal();
    const session: Session = {
      taskId,
      terminalId,
      cwd,
      pendingOutput: { stdout: '', stderr: '' },
    };
    sessions.set(terminalId, session);
    session.process = await startShell({
      shell,
      cwd,
      onOutput: (text, stream) => {
        session.pendingOutput[stream] += text;
        if (session.pendingOutput[stream].length >= FULL_BATCH) flush(session);
        else session.flushTimer ??= setTimeout(flush, OUTPUT_FLUSH_MS, session).unref();
      },
      onExit(code, signal) {
        sessions.delete(terminalId);
        flush(session);
        eventBus.publish(IPC_EVENTS.terminalExit, { taskId, terminalId, code, signal });
      },
    });
    // All terminals may have been closed while it started.
    if (!sessions.has(terminalId)) session.process.end();
    return { terminalId, cwd, shell, pty: session.process.pty };
  },

  write(taskId: string, terminalId: string, data: string): Done {
    find(taskId, terminalId).process?.write(data);
    return { ok: true };
  },

  resize(taskId: string, terminalId: string, cols: number, rows: number): Done {
    const session = find(taskId, terminalId);
    try {
      if (cols > 0 && rows > 0) session.process?.resize(Math.floor(cols), Math.floor(rows));
    } catch (error) {
      logger.warn('Terminal resize failed', { terminalId, error });
    }
    return { ok: true };
  },

  /** Whether the shell has started something that still runs. */
  async isBusy(taskId: string, terminalId: string): Promise<boolean> {
    return (await find(taskId, terminalId).process?.isBusy()) ?? false;
  },

  /** Ends the shell with everything that it started. Its exit is told once it has ended. */
  kill(taskId: string, terminalId: string): Done {
    end(find(taskId, terminalId));
    return { ok: true };
  },

  count: (): number => sessions.size,

  /** The folders in which terminals are open. */
  folders: (): string[] => [...sessions.values()].map(({ cwd }) => cwd),

  disposeAll(): void {
    for (const session of sessions.values()) end(session);
  },
};

function find(taskId: string, terminalId: string): Session {
  const session = sessions.get(terminalId);
  if (session?.taskId !== taskId) throw new Error('Terminal session is not available.');
  return session;
}

function end(session: Session): void {
  sessions.delete(session.terminalId);
  // Nobody waits for its output any longer, but a shell ends only once it is read.
  session.process?.resume();
  session.process?.end();
}

function flush(session: Session): void {
  clearTimeout(session.flushTimer);
  session.flushTimer = undefined;
  const { taskId, terminalId, pendingOutput } = session;
  for (const stream of ['stdout', 'stderr'] as const) {
    const data = pendingOutput[stream];
    if (!data) continue;
    pendingOutput[stream] = '';
    eventBus.publish(IPC_EVENTS.terminalOutput, { taskId, terminalId, data, stream });
  }
  if (sessions.has(terminalId) && isWindowBehind()) {
    session.process?.pause();
    session.flushTimer = setTimeout(flush, BACKLOG_CHECK_MS, session).unref();
  } else {
    session.process?.resume();
  }
}

function isWindowBehind(): boolean {
  const windows = desktopIfAny()?.windows.all() ?? [];
  return windows.some(({ backlog }) => backlog > MAX_BACKLOG);
}
