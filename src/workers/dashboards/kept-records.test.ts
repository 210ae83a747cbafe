/*
 * Checks on a real database file that one pass reads the fields a caller names together with those
 * announced before, down to the last row of the table.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, test } from 'vitest';

import { expectFields, keptRecords } from './kept-records';
import { readSnapshot, type OwnTable } from './own-database';

let folder: string;
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'orvane-records-'))));
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * Takes three rounds of reading, with 5000, 5000 and 2000 rows, so the last row turns up only if
 * each round goes on where the one before ended.
 */
const COUNT = 12_000;

test('the first widget reads what the next ones need, from all rows', () => {
  const filePath = join(folder, 'orvane.db');
  const database = new DatabaseSync(filePath);
  database.exec(`CREATE TABLE tasks (id TEXT PRIMARY KEY, status TEXT);
    WITH RECURSIVE numbers(number) AS
      (SELECT 1 UNION ALL SELECT number + 1 FROM numbers WHERE number < ${COUNT})
    INSERT INTO tasks SELECT 'T' || number, 'DONE' FROM numbers`);
  database.close();
  const columns = ['id', 'status'].map((key) => ({ key, column: key, isFlag: false }));
  const table: OwnTable = { kind: 'table', filePath, table: 'tasks', columns, askedAt: 0 };

  expectFields(table, ['status']);
  // Names only `id`. That the last record has a `status` too is owed to `expectFields`.
  const records = readSnapshot(filePath, (snapshot) => keptRecords(snapshot, table, ['id']));
  expect(records).toHaveLength(COUNT);
  expect(records.at(-1)).toMatchObject({ id: `T${COUNT}`, status: 'DONE' });
});
