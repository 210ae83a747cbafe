/*
 * Checks by the size of the file on disk that free pages are given back, both by the timed steps
 * and by the rewrite at opening. In WAL mode the main file shrinks only at a checkpoint, so one,
 * or a close, comes before each measurement.
 */
import { rmSync, statSync } from 'node:fs';
import { join } from 'node:path';

import { afterEach, expect, test, vi } from 'vitest';

import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { checkpointWal, closeDatabase, getDb, getRawDb, initDatabase } from './client';
import { Connection } from './connection';
import { startReleasingSpace, stopReleasingSpace } from './release-space';
import { settings } from './schema/settings';

const filePath = join(useTemporaryDataFolder(), 'orvane.db');
const megabytes = () => statSync(filePath).size / 1024 / 1024;

afterEach(() => {
  vi.useRealTimers();
  stopReleasingSpace();
  closeDatabase();
  rmSync(filePath, { force: true });
});

test('what was deleted is given back while nobody writes, in short steps', () => {
  initDatabase({ filePath });
  const value = 'x'.repeat(100_000);
  for (let i = 0; i < 300; i++) getDb().insert(settings, { id: `${i}`, key: `${i}`, value });
  getRawDb().exec('DELETE FROM settings');
  checkpointWal(getRawDb(), 'TRUNCATE');
  expect(megabytes()).toBeGreaterThan(28);

  // performance.now stays real, because the steps size themselves by it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  startReleasingSpace();
  // The first check only notes the change count, and the insert makes the second differ too, so
  // releasing starts at the third, after 45 seconds.
  vi.advanceTimersByTime(15_000);
  getDb().insert(settings, { id: 'new', key: 'new', value: '' });
  vi.advanceTimersByTime(15_000);
  checkpointWal(getRawDb(), 'TRUNCATE');
  expect(megabytes()).toBeGreaterThan(28);
  vi.advanceTimersByTime(60_000);
  checkpointWal(getRawDb(), 'TRUNCATE');
  // The 1024 reserved pages stay: 4 MiB with pages of 4 KiB.
  expect(megabytes()).toBeLessThan(6);
});

test('a file of an earlier version becomes small at its next start', () => {
  // Created without openDatabaseFile, the file has no incremental auto_vacuum, so it takes a full
  // VACUUM to shrink it.
  const db = new Connection(filePath);
  db.exec(`PRAGMA journal_mode = WAL; CREATE TABLE old (x); INSERT INTO old VALUES (zeroblob(2e7));
    DELETE FROM old`);
  db.close();
  expect(megabytes()).toBeGreaterThan(19);
  initDatabase({ filePath });
  closeDatabase();
  expect(megabytes()).toBeLessThan(2);
});
