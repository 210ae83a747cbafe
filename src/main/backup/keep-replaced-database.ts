import {
  copyFileSync,
  linkSync,
  mkdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

import type { BackupManifest } from '#shared/records/backup';

import { BACKUP_PARTS } from './backup-parts';
import { backupId, DRAFT } from './backup-folder';

/**
 * Makes a restore point of a database that a backup is about to replace: it holds what the user did
 * since that backup. It counts as one when `keep` is called, once the other stands in its place. The
 * database must not be open.
 */
export function keepReplacedDatabase(databaseFile: string, root: string) {
  const createdAt = new Date().toISOString();
  const id = backupId(createdAt);
  const path = join(root, id);
  const draft = path + DRAFT;
  const drop = () => rmSync(draft, { recursive: true, force: true });
  try {
    takeInLog(databaseFile);
    mkdirSync(join(draft, BACKUP_PARTS.logs.entry), { recursive: true, mode: 0o700 });
    addFile(databaseFile, join(draft, BACKUP_PARTS.database.entry));
    const manifest: BackupManifest = {
      manifestVersion: '1.0',
      id,
      createdAt,
      contents: ['database'],
      sizeBytes: statSync(databaseFile).size,
      path,
    };
    const text = JSON.stringify(manifest, null, 2);
    writeFileSync(join(draft, 'manifest.json'), text, { mode: 0o600, flush: true });
  } catch (error) {
    drop();
    throw error;
  }
  return { keep: () => renameSync(draft, path), drop };
}

/** The last changes may lie beside the database, where the restore point would lack them. */
function takeInLog(databaseFile: string): void {
  const database = new DatabaseSync(databaseFile);
  try {
    database.exec('PRAGMA wal_checkpoint(TRUNCATE)');
  } finally {
    database.close();
  }
}

/** A second name for the file costs no space and no time. Some disks know none. */
function addFile(file: string, name: string): void {
  try {
    linkSync(file, name);
  } catch {
    copyFileSync(file, name);
  }
}
