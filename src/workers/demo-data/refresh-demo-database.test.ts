/*
 * Runs refreshDemoDatabase on real files in a temporary folder and checks what survives when a new
 * day or schema makes it build the database again: tasks marked as edited and tables that people
 * made, but not other changes. The failure cases check that a locked file stays as it was and that
 * no draft or journal is left beside it. Dates are passed in, so the expected stamps don't depend
 * on the clock; they begin with the schema version and change along with it.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

import { afterEach, beforeEach, expect, test } from 'vitest';

import { readStamp, refreshDemoDatabase } from './refresh-demo-database';

const today = new Date(2026, 8, 25, 15, 30);
const tomorrow = new Date(2026, 8, 26, 9);

let folder: string;
let file: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvane-demo-data-'));
  // The demo folder doesn't exist yet: the refresh has to make it.
  file = join(folder, 'demo/sample.db');
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

/**
 * Takes one statement per call and closes its connection at once, so that it holds no lock when
 * the next refresh starts.
 */
function run(sql: string) {
  const db = new DatabaseSync(file);
  try {
    return db.prepare(sql).all();
  } finally {
    db.close();
  }
}

const FINISH_TASK = `UPDATE dev_tasks SET status = 'Done', title = 'Mine', sprint_id = 99, user_edited = 1
  WHERE task_key = 'ORV-150'`;
const ADD_TASK = `INSERT INTO dev_tasks (task_key, title, sprint, sprint_id, user_edited)
  VALUES ('ORV-900', 'New', 'Sprint 12', 77, 1)`;

test('the data is made once a day, and the tasks of the user stay', () => {
  // toEqual passes over undefined properties, so this also says that editsLost is not set.
  expect(refreshDemoDatabase(file, today)).toEqual({ stamp: '6:2026-09-25' });
  run(FINISH_TASK);
  run(ADD_TASK);
  run(`UPDATE dev_tasks SET title = 'Not by the user' WHERE task_key = 'ORV-151'`);
  expect(refreshDemoDatabase(file, new Date(2026, 8, 25, 23, 59))).toEqual({});
  expect(run(`SELECT id FROM dev_tasks WHERE title = 'Not by the user'`)).toHaveLength(1);

  expect(refreshDemoDatabase(file, tomorrow)).toEqual({ stamp: '6:2026-09-26' });
  expect(run(`SELECT id FROM dev_tasks WHERE title = 'Not by the user'`)).toHaveLength(0);
  // linked is 1 if sprint_id leads to the sprint that the row names, and null if no sprint has
  // that id, as with 77.
  const edited = `SELECT task_key, title, status, (SELECT name FROM sprints s WHERE s.id = sprint_id) = sprint
    AS linked, sprint_id FROM dev_tasks WHERE task_key IN ('ORV-150', 'ORV-900')`;
  expect(run(edited)).toMatchObject([
    { task_key: 'ORV-150', title: 'Mine', status: 'Done', linked: 1 },
    { task_key: 'ORV-900', title: 'New', status: null, linked: null, sprint_id: 77 },
  ]);
  expect(readdirSync(dirname(file))).toEqual(['sample.db']);
});

test('tables that people made stay, with all that belongs to them', () => {
  refreshDemoDatabase(file, today);
  // The first table refers to customers before that one exists. The id is 2^53 + 1, which a
  // JavaScript number can't hold, so a copy that passes values through numbers would fail here.
  for (const sql of [
    `CREATE TABLE "my orders" (id INTEGER PRIMARY KEY, customer INTEGER REFERENCES customers (id),
      net REAL, gross REAL AS (net * 1.19))`,
    'CREATE TABLE customers (id INTEGER PRIMARY KEY, name TEXT UNIQUE)',
    'CREATE INDEX by_customer ON "my orders" (customer)',
    'CREATE VIEW totals AS SELECT name, gross FROM customers JOIN "my orders" o ON o.customer = customers.id',
    `INSERT INTO customers VALUES (9007199254740993, 'Ann')`,
    'INSERT INTO "my orders" (customer, net) VALUES (9007199254740993, 100)',
  ]) {
    run(sql);
  }
  // The second refresh has to carry over what the first one carried.
  for (const day of [26, 27]) refreshDemoDatabase(file, new Date(2026, 8, day));
  expect(run('SELECT * FROM totals')).toMatchObject([{ name: 'Ann', gross: 119 }]);
  expect(run(`SELECT name FROM pragma_index_list('my orders')`)).toHaveLength(1);
});

test('data of another schema is replaced, with or without tasks that fit', () => {
  refreshDemoDatabase(file, today);
  run(ADD_TASK);
  // An additional column doesn't keep the edits from being carried over; a missing one, further
  // down, does.
  run(`ALTER TABLE dev_tasks ADD COLUMN mood TEXT`);
  run(`UPDATE demo_meta SET value = '5:2026-09-25' WHERE key = 'stamp'`);
  expect(refreshDemoDatabase(file, today)).toEqual({ stamp: '6:2026-09-25' });
  expect(run(`SELECT id FROM dev_tasks WHERE user_edited = 1`)).toHaveLength(1);

  run(`ALTER TABLE dev_tasks DROP COLUMN reopened`);
  expect(refreshDemoDatabase(file, tomorrow)).toEqual({ stamp: '6:2026-09-26' });
  expect(run(`SELECT id FROM dev_tasks WHERE user_edited = 1`)).toHaveLength(0);
});

test('a file that is no database is replaced, and what is lost is told', () => {
  mkdirSync(dirname(file));
  writeFileSync(file, 'no database '.repeat(1000));
  writeFileSync(`${file}-journal`, 'left by a crash');
  expect(refreshDemoDatabase(file, today).editsLost).toMatch(/not a database/);
  expect(readStamp(file)).toBe('6:2026-09-25');
  expect(readdirSync(dirname(file))).toEqual(['sample.db']);
});

test('while somebody writes to the previous file, it stays, and no half-built one is left', () => {
  refreshDemoDatabase(file, today);
  run(ADD_TASK);
  const writer = new DatabaseSync(file);
  // readStamp swallows the lock error, so the one expected below comes from reading the edits for
  // the draft.
  writer.exec('BEGIN EXCLUSIVE');
  expect(() => refreshDemoDatabase(file, tomorrow)).toThrow(/locked/);
  writer.exec('ROLLBACK');
  writer.close();
  expect(readdirSync(dirname(file))).toEqual(['sample.db']);
  expect(run(`SELECT id FROM dev_tasks WHERE user_edited = 1`)).toHaveLength(1);
});

test('a folder that cannot be made is an error', () => {
  // A plain file sits where the folder has to go; the error code for this may differ between
  // systems.
  writeFileSync(dirname(file), '');
  expect(() => refreshDemoDatabase(file, today)).toThrow(/EEXIST|ENOTDIR/);
  expect(existsSync(file)).toBe(false);
});
