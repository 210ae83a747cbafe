import { existsSync, renameSync } from 'node:fs';

import { messageOf } from '#shared/errors';

import { createLogger } from '../core/logger';
import { SqliteError } from './sqlite-error';
import { now } from './values';

const log = createLogger('database');

/** Whether the error means that the file is no usable SQLite database. */
export function isCorruptionError(error: unknown): boolean {
  const message = messageOf(error);
  const code = error instanceof SqliteError ? error.code : '';
  return /SQLITE_CORRUPT|SQLITE_NOTADB|file is not a database|database disk image is malformed/i.test(
    `${code} ${message}`,
  );
}

/**
 * Renames the file and its companions, so that a fresh database can take their place. Answers where
 * the file is now.
 */
export function quarantineCorruptDatabase(filePath: string): string {
  const stamp = now().replace(/[:.]/g, '-');
  for (const suffix of ['', '-wal', '-shm']) {
    const src = filePath + suffix;
    try {
      if (existsSync(src)) renameSync(src, `${src}.corrupt-${stamp}`);
    } catch (error) {
      log.error('Failed to quarantine corrupt database file', { src, error });
    }
  }
  return `${filePath}.corrupt-${stamp}`;
}
