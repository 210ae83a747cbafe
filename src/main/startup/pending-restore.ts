import { existsSync, renameSync, rmSync, statSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';

import { messageOf } from '#shared/errors';

import { terminal } from '../core/terminal';

/**
 * Puts a backup that waits beside the database in its place. The database must not be open. When
 * that fails, the database stays as it was.
 */
export function applyPendingRestore(databaseFile: string): void {
  const staged = `${databaseFile}.restore`;
  // SQLite applies these files to whatever database stands beside them: they must not meet the new one.
  const companions = ['-wal', '-shm'].map((ending) => ({
    file: databaseFile + ending,
    aside: `${databaseFile}${ending}.replaced`,
  }));
  const putBack = () => {
    for (const { file, aside } of companions) if (existsSync(aside)) renameSync(aside, file);
  };

  if (existsSync(staged)) {
    try {
      requireWhole(staged);
      putBack(); // An earlier attempt may have been cut short.
      for (const { file, aside } of companions) if (existsSync(file)) renameSync(file, aside);
      renameSync(staged, databaseFile);
    } catch (error) {
      putBack();
      const reason = messageOf(error);
      terminal.error('[main] Failed to apply pending restore:', reason);
      return;
    }
  }
  for (const { aside } of companions) rmSync(aside, { force: true });
}

/** A backup whose copying was cut short must not cost the user the database that there is. */
function requireWhole(backup: string): void {
  const database = new DatabaseSync(backup);
  try {
    const [finding] = database.prepare('PRAGMA quick_check(1)').all();
    const isWhole = finding?.['quick_check'] === 'ok' && statSync(backup).size > 0;
    if (!isWhole) throw new Error('The backup is damaged.');
  } finally {
    database.close();
  }
}
