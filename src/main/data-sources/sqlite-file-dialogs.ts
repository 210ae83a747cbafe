/*
 * Offers the two dialogs with which a user creates or picks a SQLite file, and works out the path
 * that the first one proposes. Both resolve to an object whose path is null when nothing was
 * chosen, and leave opening the database to the caller.
 */
import { existsSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';

import { desktop } from '../../desktop/desktop';
import { dialogParent } from '../core/dialog-parent';

const LAST_NUMBER = 999;

/** Where new databases go, unless the user chooses another place. */
export const defaultDatabaseFolder = (): string =>
  join(desktop().app.folders.documents, 'Orvane Databases');

/** A free path for a new database of that name. */
export function freeDatabasePath(folder: string, name: string): string {
  // "Müller & Co." becomes mu-ller-co: NFKD splits ü into u and a mark, and each run of other
  // characters turns into one hyphen. A name without Latin letters or digits leaves nothing, hence
  // the fallback.
  const slug =
    name
      .toLowerCase()
      .normalize('NFKD')
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-+|-+$/g, '')
      .slice(0, 60) || 'database';
  let path = join(folder, `${slug}.sqlite`);
  // A taken sales.sqlite leads to sales-2.sqlite, then sales-3.sqlite; the search ends at 999.
  for (let number = 2; existsSync(path) && number <= LAST_NUMBER; number++) {
    path = join(folder, `${slug}-${number}.sqlite`);
  }
  return path;
}

export async function chooseNewDatabase(name = ''): Promise<{ path: string | null }> {
  const folder = defaultDatabaseFolder();
  mkdirSync(folder, { recursive: true });
  const path = await desktop().dialogs.save(
    {
      title: 'Create a SQLite database',
      proposedPath: freeDatabasePath(folder, name.trim() || 'database'),
      filters: [{ name: 'SQLite database', extensions: ['sqlite', 'db'] }],
    },
    dialogParent(),
  );
  return { path: path ?? null };
}

export async function chooseDatabase(): Promise<{ path: string | null }> {
  const [path = null] = await desktop().dialogs.open(
    {
      title: 'Choose a SQLite database file',
      choose: 'files',
      filters: [
        {
          name: 'SQLite databases',
          extensions: ['db', 'sqlite', 'sqlite3', 'db3', 's3db', 'sl3'],
        },
        { name: 'All files', extensions: ['*'] },
      ],
    },
    dialogParent(),
  );
  return { path };
}
