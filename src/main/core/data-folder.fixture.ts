import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll } from 'vitest';

import { flushLogger } from './logger';

/**
 * Gives a test file a data folder of its own and removes it after the last test. Call it at the top
 * of the file: the paths are fixed when something first asks for them.
 */
export function useTemporaryDataFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-test-'));
  process.env['ORVANE_E2E_TEST'] = '1';
  process.env['ORVANE_SMOKE_USER_DATA'] = folder;
  afterAll(async () => {
    await flushLogger();
    // Threads that are ending may still write: this lets them end between two tries.
    await rm(folder, { recursive: true, force: true, maxRetries: 20 });
  });
  return folder;
}
