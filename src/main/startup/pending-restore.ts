import { existsSync, renameSync, rmSync } from 'node:fs';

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
      putBack(); // An earlier attempt may have been cut short.
      for (const { file, aside } of companions) if (existsSync(file)) renameSync(file, aside);
      renameSync(staged, databaseFile);
    } catch (error) {
      putBack();
      const reason = error instanceof Error ? error.message : String(error);
      terminal.error('[main] Failed to apply pending restore:', reason);
      return;
    }
  }
  for (const { aside } of companions) rmSync(aside, { force: true });
}
