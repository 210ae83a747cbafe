import { existsSync, renameSync, rmSync, statSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';

import { messageOf } from '#shared/errors';

import { keepReplacedDatabase } from '../backup/keep-replaced-database';
import { terminal } from '../core/terminal';

/**
 * Puts a backup that waits beside the database in its place. The database must not be open. What it
 * replaces stays among the backups. When it fails, the database stays as it was.
 */
export function applyPendingRestore(databaseFile: string, backups: string): void {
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
    let replaced: ReturnType<typeof keepReplacedDatabase> | undefined;
    try {
      requireWhole(staged);
      putBack(); // An earlier attempt may have been cut short.
      replaced = keepIfWhole(databaseFile, backups);
      for (const { file, aside } of companions) if (existsSync(file)) renameSync(file, aside);
      renameSync(staged, databaseFile);
    } catch (error) {
      replaced?.drop();
      putBack();
      const reason = messageOf(error);
      terminal.error('[main] Failed to apply pending restore:', reason);
      return;
    }
    try {
      replaced?.keep();
    } catch (error) {
      tellNotKept(error);
    }
  }
  for (const { aside } of companions) rmSync(aside, { force: true });
}

/** A damaged database may be why the user restores a backup: it must not keep that one out. */
function keepIfWhole(databaseFile: string, backups: string) {
  if (!existsSync(databaseFile)) return undefined;
  try {
    return keepReplacedDatabase(databaseFile, backups);
  } catch (error) {
    tellNotKept(error);
    return undefined;
  }
}

const tellNotKept = (error: unknown): void =>
  terminal.error('[main] The replaced database is not among the backups:', messageOf(error));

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
