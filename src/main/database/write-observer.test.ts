import { afterEach, beforeEach, expect, test } from 'vitest';

import { closeDatabase, getDb, getRawDb, initDatabase } from './client';
import { useTemporaryDatabase } from './database.fixture';
import { settings } from './schema/settings';
import { onTableWritten, withoutWriteNotifications, writeTargetOf } from './write-observer';

const dataFolder = useTemporaryDatabase();

const written: string[] = [];
let stopListening: () => void;

beforeEach(() => {
  written.length = 0;
  stopListening = onTableWritten((table) => written.push(table));
});
afterEach(() => stopListening());

test.each([
  ['INSERT OR REPLACE INTO tasks VALUES (1)', 'tasks'],
  ['  update `Tasks` SET a = 1', 'tasks'],
  ['UPDATE OR IGNORE tasks SET a = 1', 'tasks'],
  ['REPLACE INTO settings VALUES (1)', 'settings'],
  ['\n delete\nfrom "task_steps"', 'task_steps'],
  ['SELECT * FROM tasks', undefined],
  ['-- why\nDELETE FROM tasks', undefined],
  ['CREATE TABLE tasks (id)', undefined],
])('%j writes %s', (sql, table) => {
  expect(writeTargetOf(sql)).toBe(table);
});

test('every write is reported, by records, by hand-written SQL and by scripts', () => {
  const db = getDb();
  db.insert(settings, { id: 'a', key: 'a', value: '' });
  db.insert(settings, { id: 'b', key: 'b', value: '' });
  db.list(settings);
  getRawDb().prepare('DELETE FROM metrics').run();
  getRawDb().exec('DELETE FROM tasks; DELETE FROM secrets;');

  expect(written).toEqual(['settings', 'settings', 'metrics', 'tasks', 'secrets']);
});

test('a write that fails to prepare, and a script that fails, report nothing', () => {
  expect(() => getRawDb().prepare('DELETE FROM nowhere')).toThrow();
  expect(() => getRawDb().exec('DELETE FROM tasks; DELETE FROM nowhere')).toThrow();
  expect(written).toEqual([]);
});

test('notifications stay off until the outermost call has ended, even with an error', () => {
  const write = () => getRawDb().prepare('DELETE FROM tasks');
  expect(() =>
    withoutWriteNotifications(() => {
      withoutWriteNotifications(write);
      write();
      throw new Error('Stop');
    }),
  ).toThrow('Stop');
  expect(written).toEqual([]);
  write();
  expect(written).toEqual(['tasks']);
});

test('listeners outlive the connection, and one that throws disturbs nobody', () => {
  const stop = onTableWritten(() => {
    throw new Error('Broken listener');
  });
  const stopLast = onTableWritten((table) => written.push(`last ${table}`));
  closeDatabase();
  initDatabase({ filePath: `${dataFolder}/orvane.db` });

  getRawDb().prepare('DELETE FROM tasks').run();

  expect(written).toEqual(['tasks', 'last tasks']);
  stop();
  stopLast();
});
