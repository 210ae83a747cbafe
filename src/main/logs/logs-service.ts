import { stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

import type { LogCalls, SupportFacts } from '#shared/logs/log-calls';
import type { LogQuery } from '#shared/logs/log-query';

import { desktop } from '../../desktop/desktop';
import { logBuffer } from '../core/log-buffer';
import { getAppPaths } from '../core/paths';
import { resolveWithin } from '../security/path-guard';
import { WorkThread } from '../workers/work-thread';

const DEFAULT_PREVIEW = 500;
const MOST_PREVIEWED = 2000;

/** Log files can be large: they are read and searched outside of the main loop. */
const thread = new WorkThread<LogCalls>('logs');

/** Reads the application's own log, and writes parts of it to files for the user. */
export const logsService = {
  /** The newest entries that match, newest first; 500 unless the query says otherwise. */
  query: (query: LogQuery = {}) => thread.call('query', { ...source(), query }),

  /** Writes what matches to a file in the exports folder, newest first, with credentials masked. */
  export: (query: LogQuery = {}) =>
    thread.call('export', { ...source(), query, exportsFolder: exportsFolder() }),

  /** Writes the facts with the latest warnings and errors, without anything private in them. */
  exportSupportBundle: (facts: SupportFacts) =>
    thread.call('supportBundle', {
      ...source(),
      exportsFolder: exportsFolder(),
      facts,
      // The data folder may stand inside the home folder.
      folders: [
        [getAppPaths().root, '<userData>'],
        [homedir(), '<home>'],
      ],
    }),

  /** Opens an export with the application that the system has for it, or shows it in its folder. */
  async openExport(path: string, mode: 'open' | 'reveal'): Promise<{ readonly ok: true }> {
    const file = await findExport(path);
    await (mode === 'reveal' ? desktop().system.revealFile(file) : desktop().system.openPath(file));
    return { ok: true };
  },

  /** The first entries of an export. */
  async readExport(path: string, limit = DEFAULT_PREVIEW) {
    const most = Math.max(1, Math.min(limit, MOST_PREVIEWED));
    return thread.call('readExport', { path: await findExport(path), limit: most });
  },
};

const source = () => ({ folder: getAppPaths().logs, recent: logBuffer.all() });

const exportsFolder = (): string => join(getAppPaths().logs, 'exports');

/** The path of an export, which may come from a window. */
async function findExport(path: string): Promise<string> {
  const file = resolveWithin(exportsFolder(), path);
  const isFile = await stat(file).then(
    (found) => found.isFile(),
    () => false,
  );
  if (!isFile) {
    throw new Error('That export file no longer exists. Export again to create a new one.');
  }
  return file;
}
