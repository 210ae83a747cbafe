import { rmSync } from 'node:fs';
import { join } from 'node:path';

import { afterEach, beforeEach } from 'vitest';

import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { closeDatabase, initDatabase } from './client';

/**
 * Opens a new workspace database for every test of a file, in a temporary data folder, whose path it
 * returns. Call it at the top of the file.
 */
export function useTemporaryDatabase(): string {
  const folder = useTemporaryDataFolder();
  const filePath = join(folder, 'orvane.db');
  beforeEach(() => void initDatabase({ filePath }));
  afterEach(() => {
    closeDatabase();
    rmSync(filePath);
  });
  return folder;
}
