/*
 * Makes an empty file and a writable connection to it from a name and an optional path; when the
 * connection cannot be saved, a file made here is removed again.
 */
import { mkdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, dirname, resolve } from 'node:path';

import type { DatabaseConnection } from '#shared/records/data-source';

import { databaseSourceService } from './database-source-service';
import { defaultDatabaseFolder, freeDatabasePath } from './sqlite-file-dialogs';

const ENDING = /\.(?:sqlite3?|db3?|s3db|sl3)$/i;

/** Creates an empty SQLite database, and a connection that may change it. */
export function createSqliteDatabase(name: string, filePath?: string): DatabaseConnection {
  const title = name.trim();
  if (!title) throw new Error('Give the database a name.');
  const path = filePath?.trim()
    ? resolve(filePath.trim())
    : freeDatabasePath(defaultDatabaseFolder(), title);
  if (!ENDING.test(path)) {
    throw new Error('Use a .sqlite or .db file name.');
  }
  mkdirSync(dirname(path), { recursive: true });
  const existing = statSync(path, { throwIfNoEntry: false });
  // An empty regular file is accepted, since SQLite takes zero bytes as a new database.
  if (existing && (existing.size > 0 || !existing.isFile())) {
    throw new Error(
      `"${basename(path)}" already exists. Choose another name, or connect to it with "Use an existing file".`,
    );
  }
  // `wx` fails rather than overwrite a file that appeared after the check above.
  if (!existing) writeFileSync(path, '', { flag: 'wx', mode: 0o600 });
  try {
    return databaseSourceService.upsert({
      name: title,
      engine: 'sqlite',
      filePath: path,
      readOnly: false,
    });
  } catch (error) {
    // A file that was there before stays.
    if (!existing) rmSync(path, { force: true });
    throw error;
  }
}
