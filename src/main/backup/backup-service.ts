import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';

import { MINUTE } from '#shared/commands/declare';
import { runAtTimes } from '#shared/cron-expression';
import type { BackupManifest, RestoreType } from '#shared/records/backup';
import { isRecord, parseJson } from '#shared/workflow/json-value';

import { recordAudit } from '../audit/audit';
import { createLogger } from '../core/logger';
import { profileService } from '../core/profiles';
import { localTimezone } from '../scheduler/schedule-checks';
import { resolveWithin } from '../security/path-guard';
import { getSettings } from '../settings/settings';
import { exportSelected, importArchive } from './archive';
import { backupId, DRAFT } from './backup-folder';
import { BACKUP_PARTS, RESTORED_PARTS } from './backup-parts';

/** Every day at this hour of the machine. */
const HOUR = 3;
/** Leaves the start alone. */
const CATCH_UP_AFTER_MS = 3 * MINUTE;
const DAY_MS = 24 * 60 * MINUTE;

const log = createLogger('backup');

let job: { stop(): void } | undefined;
let catchUp: NodeJS.Timeout | undefined;
let isCreating = false;
let isRestoring = false;

/** Keeps copies of the open profile's data on this machine, and brings them back. */
export const backupService = {
  /** Makes a backup every day, and soon when the machine was off at that time. */
  start(): void {
    backupService.stop();
    const tellFailure = (error: unknown) => log.error('Scheduled backup failed', { error });
    job = runAtTimes(`0 ${HOUR} * * *`, localTimezone(), () => void runDaily(), tellFailure);
    catchUp = setTimeout(
      () => void makeUpForMissed().catch(tellFailure),
      CATCH_UP_AFTER_MS,
    ).unref();
    log.info('Backup scheduler armed (daily 03:00).');
  },

  stop(): void {
    job?.stop();
    clearTimeout(catchUp);
  },

  async create(): Promise<BackupManifest> {
    if (isCreating) throw new Error('A backup is already in progress.');
    isCreating = true;
    try {
      const manifest = await writeBackup();
      const { id, sizeBytes } = manifest;
      recordAudit({ action: 'Backup Created', newValue: { id, sizeBytes } });
      log.info('Backup created', { id, sizeBytes });
      return manifest;
    } finally {
      isCreating = false;
    }
  },

  exportSelected,
  importArchive,

  /** Newest first. Folders that hold no whole backup are left out. */
  async list(): Promise<BackupManifest[]> {
    const root = profileService.backupsDir();
    if (!existsSync(root)) return [];
    const entries = await readdir(root, { withFileTypes: true });
    const manifests = await Promise.all(
      entries
        .filter((entry) => entry.isDirectory() && !entry.name.endsWith(DRAFT))
        .map(({ name }) => readManifest(join(root, name))),
    );
    return manifests
      .filter((manifest) => manifest !== undefined)
      .toSorted((one, other) => Date.parse(other.createdAt) - Date.parse(one.createdAt));
  },

  /** What the database holds comes back with the next start. */
  async restore(backupId: string, type: RestoreType): Promise<void> {
    const folder = resolveWithin(profileService.backupsDir(), backupId);
    const isOwn = basename(folder) === backupId && !backupId.endsWith(DRAFT);
    const backup = isOwn ? await readManifest(folder) : undefined;
    if (!backup) throw new Error(`Backup not found: ${backupId}`);
    if (isRestoring) throw new Error('A backup is already being restored.');
    isRestoring = true;
    try {
      await restoreParts(backup, type);
    } finally {
      isRestoring = false;
    }
    recordAudit({ action: 'Backup Restored', newValue: { backupId, type } });
    log.info('Backup restored', { backupId, type });
  },

  /** Removes what is older than the user wants to keep, but never the newest backup. */
  async pruneOld(): Promise<void> {
    const days = Math.max(1, getSettings().backupRetentionDays || 0);
    const cutOff = Date.now() - days * DAY_MS;
    const [, ...older] = await backupService.list();
    for (const { id, createdAt } of older) {
      if (Date.parse(createdAt) >= cutOff) continue;
      try {
        await remove(join(profileService.backupsDir(), id));
        log.info('Pruned old backup', { id });
      } catch (error) {
        log.warn('Could not remove an old backup', { id, error });
      }
    }
  },
};

/** Old backups go also when the new one failed: they may be what fills the disk. */
async function runDaily(): Promise<void> {
  try {
    await backupService.create();
  } catch (error) {
    log.error('Scheduled backup failed', { error });
  }
  await backupService.pruneOld();
}

async function makeUpForMissed(): Promise<void> {
  const due = new Date();
  due.setHours(HOUR, 0, 0, 0);
  if (due.getTime() > Date.now()) due.setDate(due.getDate() - 1);
  const [newest] = await backupService.list();
  if (!newest || Date.parse(newest.createdAt) < due.getTime()) await runDaily();
}

/** The folder gets its name when all of it is there. */
async function writeBackup(): Promise<BackupManifest> {
  const root = profileService.backupsDir();
  const createdAt = new Date().toISOString();
  const id = backupId(createdAt);
  const path = join(root, id);
  const draft = path + DRAFT;
  await mkdir(root, { recursive: true, mode: 0o700 });
  await removeDrafts(root);
  try {
    await mkdir(draft, { mode: 0o700 });
    for (const { entry, save } of Object.values(BACKUP_PARTS)) await save(join(draft, entry));
    const manifest: BackupManifest = {
      manifestVersion: '1.0',
      id,
      createdAt,
      contents: ['database', 'workflows', 'settings', 'logs'],
      sizeBytes: await sizeOf(draft),
      path,
    };
    const text = JSON.stringify(manifest, null, 2);
    await writeFile(join(draft, 'manifest.json'), text, { mode: 0o600, flush: true });
    await rename(draft, path);
    return manifest;
  } catch (error) {
    await rm(draft, { recursive: true, force: true });
    throw error;
  }
}

/** What an earlier run left half written, or half removed. */
async function removeDrafts(root: string): Promise<void> {
  for (const name of await readdir(root)) {
    if (name.endsWith(DRAFT)) await rm(join(root, name), { recursive: true, force: true });
  }
}

async function remove(folder: string): Promise<void> {
  const draft = folder + DRAFT;
  await rename(folder, draft);
  await rm(draft, { recursive: true, force: true });
}

async function sizeOf(folder: string): Promise<number> {
  const entries = await readdir(folder, { withFileTypes: true, recursive: true });
  const files = entries.filter((entry) => entry.isFile());
  const sizes = await Promise.all(
    files.map(async ({ parentPath, name }) => (await stat(join(parentPath, name))).size),
  );
  return sizes.reduce((sum, size) => sum + size, 0);
}

/** A folder may have been renamed or moved since: where it is now counts. */
async function readManifest(folder: string): Promise<BackupManifest | undefined> {
  const text = await readFile(join(folder, 'manifest.json'), 'utf8').catch(() => '');
  const stored = parseJson(text);
  if (!isManifest(stored)) return undefined;
  return { ...stored, id: basename(folder), path: folder };
}

function isManifest(value: unknown): value is BackupManifest {
  return (
    isRecord(value) &&
    !Number.isNaN(Date.parse(String(value.createdAt))) &&
    typeof value.sizeBytes === 'number' &&
    Array.isArray(value.contents)
  );
}

async function restoreParts(backup: BackupManifest, type: RestoreType): Promise<void> {
  const { path } = backup;
  const parts = RESTORED_PARTS[type];
  const [missing] = parts.filter((name) => !existsSync(join(path, BACKUP_PARTS[name].entry)));
  if (missing) throw new Error(`This backup has no ${missing}. Nothing was changed.`);
  for (const name of parts) {
    const { entry, restore } = BACKUP_PARTS[name];
    await restore(join(path, entry), backup);
  }
}
