/*
 * Runs each SQLite session in a child process and talks to it by messages. Reads, writes, begin
 * and commit all send one request and wait for a reply, an error or the exit of the process,
 * whichever comes first. Replies are not matched to requests, so a session must have only one
 * under way. Cancelling and closing both kill the process.
 */
import { fork } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { trackChildProcess } from '#node/processes/process-trees';
import type { SqliteReply, SqliteRequest } from '#shared/worker-calls/sqlite';

import { desktopIfAny } from '../../../desktop/desktop';
import type { DatabaseDriver, WrittenRows } from './engine';

const MAX_HEAP_MB = 512;
/** Of the rows that a change gives back. */
const MAX_RETURNED = 5001;
/** How a process ends whose memory is full. */
const OUT_OF_MEMORY = [134, 'SIGABRT'];

/** A statement of SQLite can be ended only with its process, so each session is one. */
export const sqlite: DatabaseDriver = {
  label: 'SQLite',
  versionQuery: `SELECT 'SQLite ' || sqlite_version() AS version`,

  async connect({ filePath }) {
    if (!filePath) throw new Error('This SQLite connection has no file path.');
    const child = startProcess();
    const ask = async (request: Omit<SqliteRequest, 'filePath'>): Promise<WrittenRows> => {
      // Checked before every request, as the file can vanish while the session lives.
      if (!existsSync(filePath)) {
        throw new Error(
          `The SQLite database file "${filePath}" does not exist. Check the file path on this data source.`,
        );
      }
      const { promise, resolve, reject } = Promise.withResolvers<SqliteReply>();
      const exited = (code: number | null, signal: NodeJS.Signals | null) =>
        reject(new Error(reasonOfExit(code, signal)));
      child.once('message', resolve).once('error', reject).once('exit', exited);
      try {
        child.send({ ...request, filePath } satisfies SqliteRequest, (error) => {
          if (error) reject(error);
        });
        const reply = await promise;
        // Only message and code cross between the processes; the code is put back on the error
        // because refusedWrite looks for it.
        if (!reply.ok) throw Object.assign(new Error(reply.message), { code: reply.code });
        return reply;
      } finally {
        // The process outlives the request, so listeners left behind would pile up with each one.
        child.off('message', resolve).off('error', reject).off('exit', exited);
      }
    };
    const write = (sql: string, values: readonly unknown[] = []) =>
      ask({ sql, values, limit: MAX_RETURNED, writes: true });
    return {
      read: (sql, values, limit) => ask({ sql, values, limit, writes: false }),
      write,
      // Takes the write lock at once, so that a locked database fails here and not at the first
      // change.
      begin: () => write('BEGIN IMMEDIATE'),
      commit: () => write('COMMIT'),
      // A request under way then fails through its exit listener, and the session is over.
      cancel: async () => void child.kill('SIGKILL'),
      close: () => void child.kill('SIGKILL'),
      get ended() {
        return !child.connected;
      },
    };
  },

  refusedWrite: (error) =>
    error instanceof Error && 'code' in error && error.code === 'SQLITE_READONLY',
};

function startProcess() {
  const folder = desktopIfAny()?.app.folder ?? process.cwd();
  // Advanced serialization keeps bigints, dates and bytes, which JSON messages would change or
  // refuse.
  const child = fork(join(folder, 'dist/app/workers/sqlite.js'), [], {
    execArgv: [`--max-old-space-size=${MAX_HEAP_MB}`],
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    serialization: 'advanced',
    windowsHide: true,
  });
  trackChildProcess(child, 'SQLite session');
  // One that does not start is told to whoever asks it next.
  child.on('error', () => {});
  return child;
}

function reasonOfExit(code: number | null, signal: NodeJS.Signals | null): string {
  // A process ended by a signal has no exit code, so the signal is looked at first.
  if (OUT_OF_MEMORY.includes(signal ?? code ?? '')) {
    return `The SQLite query returned more data than a read may hold in memory (${MAX_HEAP_MB} MB). Select fewer columns or rows.`;
  }
  return `The SQLite reader stopped before answering (exit code ${code ?? signal}). Run the query again; if it keeps failing, check the database file is readable.`;
}
