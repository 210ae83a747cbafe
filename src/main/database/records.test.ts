import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';

import { closeDatabase, getDb, getRawDb, initDatabase } from './client';
import { settings } from './schema/settings';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvane-records-'));
  initDatabase({ filePath: join(folder, 'orvane.db') });
});

afterEach(() => {
  closeDatabase();
  rmSync(folder, { recursive: true });
});

test('records', () => {
  const db = getDb();
  expect(db.insert(settings, { id: '1', key: 'a', value: 'x' })).toEqual({
    id: '1',
    key: 'a',
    value: 'x',
  });
  expect(db.update(settings, { key: 'a' }, { value: 'y' })).toBe(1);
  expect(db.one(settings, { key: ['a', 'b'] })?.value).toBe('y');
  expect(db.count(settings)).toBe(1);
  expect(() =>
    getRawDb().prepare('INSERT INTO settings VALUES (?, ?, ?)').run('2', 'a', 'z'),
  ).toThrow(expect.objectContaining({ code: 'SQLITE_CONSTRAINT_UNIQUE' }));
  expect(db.delete(settings, { id: '1' })).toBe(1);
});
