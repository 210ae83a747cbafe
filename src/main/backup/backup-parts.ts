import { constants, existsSync } from 'node:fs';
import {
  chmod,
  copyFile,
  mkdir,
  open,
  readdir,
  readFile,
  rename,
  rm,
  writeFile,
} from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

import { messageOf, toError } from '#shared/errors';
import type { BackupManifest, RestoreType } from '#shared/records/backup';
import { isRecord } from '#shared/workflow/json-value';

import { getAppPaths } from '../core/paths';
import { getRawDb, withTransaction } from '../database/client';
import { isCorruptionError } from '../database/quarantine';
import { openLogins, sealLogins } from '../database/repos/repository-address';
import { settingsRepo } from '../database/repos/settings-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import { RESTORED_MARK } from './settle-restored-work';
import { replaceSettings } from './travelling-settings';
import { tellListsChanged } from './tell-lists-changed';

type PartName = BackupManifest['contents'][number];

interface BackupPart {
  /** What of the backup's folder belongs to it. */
  readonly entry: string;
  /** Writes the entry as things are now. */
  save(path: string): Promise<void>;
  restore(path: string, backup: BackupManifest): Promise<void>;
}

/** In the order in which they are written. */
export const BACKUP_PARTS: Readonly<Record<PartName, BackupPart>> = {
  database: { entry: 'orvane.db', save: saveDatabase, restore: stageDatabase },
  workflows: {
    entry: 'workflows.json',
    save: (path) => writePrivate(path, workflowsAsText()),
    restore: restoreWorkflows,
  },
  settings: {
    entry: 'settings.json',
    save: (path) => writePrivate(path, toText(settingsRepo.all())),
    restore: restoreSettings,
  },
  logs: { entry: 'logs', save: saveLogs, restore: restoreLogs },
};

/**
 * The parts that a restore takes. The database holds the workflows and settings too; it comes last,
 * because nothing may fail any more once it is staged.
 */
export const RESTORED_PARTS: Readonly<Record<RestoreType, readonly PartName[]>> = {
  full: ['logs', 'database'],
  database: ['database'],
  workflows: ['workflows'],
  settings: ['settings'],
};

const PRIVATE = { mode: 0o600, flush: true } as const;

const toText = (value: unknown): string => JSON.stringify(value, null, 2);

const writePrivate = (path: string, contents: string | AsyncIterable<string>): Promise<void> =>
  writeFile(path, contents, PRIVATE);

async function saveDatabase(path: string): Promise<void> {
  // SQLite would make a file that others can read, and keeps the rights of one that is there.
  await writePrivate(path, '');
  try {
    await getRawDb().backup(path);
  } catch (error) {
    // SQLite names no file, and the disk that is full may not be that of the database.
    throw Object.assign(toError(error), { path: dirname(dirname(path)) });
  }
}

/** The next start puts the copy in place of the database, which goes on as it is until then. */
async function stageDatabase(path: string, { createdAt }: BackupManifest): Promise<void> {
  const staged = `${getRawDb().filePath}.restore`;
  const draft = `${staged}.draft`;
  try {
    await copyFile(path, draft, constants.COPYFILE_FICLONE);
    await chmod(draft, PRIVATE.mode);
    await flush(draft);
    markAsRestored(draft, createdAt);
    await rename(draft, staged);
  } catch (error) {
    await Promise.all(
      ['', '-wal', '-shm', '-journal'].map((end) => rm(draft + end, { force: true })),
    );
    if (!isCorruptionError(error)) throw error;
    throw new Error('The database of this backup is damaged. Choose another backup.', {
      cause: error,
    });
  }
}

/** Whatever writes to the file next would wait for all of it to reach the disk, and the windows too. */
async function flush(path: string): Promise<void> {
  const file = await open(path, 'r+');
  await file.sync().finally(() => file.close());
}

/** The start that opens the copy has to know that what runs in it ran long ago. */
function markAsRestored(path: string, createdAt: string): void {
  const database = new DatabaseSync(path);
  try {
    database
      .prepare('INSERT OR REPLACE INTO settings (id, key, value) VALUES (?, ?, ?)')
      .run(RESTORED_MARK, RESTORED_MARK, createdAt);
  } finally {
    database.close();
  }
}

/** One after the other, so that thousands of them neither fill the memory nor hold up a window. */
async function* workflowsAsText(): AsyncGenerator<string> {
  let separator = '[\n';
  for (const summary of workflowRepo.list()) {
    const stored = workflowRepo.get(summary.id);
    if (!stored) continue;
    yield separator + toText({ ...summary, json: sealLogins(stored.jsonContent) });
    separator = ',\n';
  }
  yield separator.startsWith('[') ? '[]' : '\n]';
}

async function restoreWorkflows(path: string): Promise<void> {
  const stored = await readJson(path);
  const entries = Array.isArray(stored) ? stored.filter(isRecord) : [];
  let rows = 0;
  withTransaction(() => {
    const present = new Map(workflowRepo.list().map((workflow) => [workflow.id, workflow]));
    for (const { id, name, version, enabled, json } of entries) {
      if (typeof id !== 'string' || typeof json !== 'string' || !json) continue;
      const current = present.get(id);
      const currentJson = workflowRepo.get(id)?.jsonContent;
      workflowRepo.saveVersioned({
        id,
        name: String(name),
        version: String(version),
        enabled: enabled !== false,
        jsonContent: openLogins(json, id),
        action: 'restored',
        ...(current &&
          currentJson && {
            previous: { name: current.name, version: current.version, jsonContent: currentJson },
          }),
      });
      rows++;
    }
  });
  tellListsChanged({ workflows: rows });
}

async function restoreSettings(path: string): Promise<void> {
  const stored = await readJson(path);
  if (isRecord(stored)) replaceSettings(stored);
}

async function readJson(path: string): Promise<unknown> {
  const text = await readFile(path, 'utf8');
  try {
    return JSON.parse(text);
  } catch (cause) {
    const fault = `Backup ${basename(path)} is corrupted and cannot be parsed: ${messageOf(cause)}`;
    throw new Error(fault, { cause });
  }
}

/** Logs that came out of a backup are in that one. */
const RESTORED_LOG = 'restored-';

async function saveLogs(folder: string): Promise<void> {
  await mkdir(folder, { mode: 0o700 });
  const { logs } = getAppPaths();
  if (!existsSync(logs)) return;
  for (const name of await logFiles(logs)) {
    if (name.startsWith(RESTORED_LOG)) continue;
    await copyPrivate(join(logs, name), join(folder, name));
  }
}

async function restoreLogs(folder: string, { id }: BackupManifest): Promise<void> {
  const { logs } = getAppPaths();
  for (const name of await logFiles(folder)) {
    await copyPrivate(join(folder, name), join(logs, `${RESTORED_LOG}${id}-${name}`));
  }
}

async function logFiles(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  return entries
    .filter((entry) => entry.isFile() && entry.name.endsWith('.log'))
    .map(({ name }) => name);
}

async function copyPrivate(from: string, to: string): Promise<void> {
  try {
    await copyFile(from, to);
    await chmod(to, PRIVATE.mode);
  } catch (error) {
    await rm(to, { force: true });
    throw error;
  }
}
