/*
 * Checks Records against a real SQLite database: how property values are stored and come back, and
 * which names, conditions and failures stop a call. Most calls go through getDb, while getRawDb
 * shows what a column really holds and runs hand-written SQL. The tests reuse the id a and count
 * whole tables, so they rely on no row outliving its test.
 */
import { expect, test } from 'vitest';

import { getDb, getRawDb } from './client';
import { useTemporaryDatabase } from './database.fixture';
import { fileChanges } from './schema/tasks';
import { vibeMemories } from './schema/chat-coding';
import { schedules } from './schema/triggers';

useTemporaryDatabase();

/**
 * Leaves out id, kind, source and pinned: a test adds its own id, and the table's defaults show in
 * the result.
 */
const memory = {
  projectKey: 'folder',
  title: 'Title',
  content: 'Text',
  createdAt: '2026-01-01T00:00:00.000Z',
  updatedAt: '2026-01-01T00:00:00.000Z',
};

test('an insert returns the row as stored, with defaults, flags and NULL', () => {
  const inserted = getDb().insert(vibeMemories, { ...memory, id: 'a', taskId: undefined });

  expect(inserted).toEqual({
    ...memory,
    id: 'a',
    taskId: null,
    kind: 'summary',
    source: 'auto',
    pinned: false,
  });
  expect(getDb().one(vibeMemories, { id: 'a' })).toEqual(inserted);
  expect(getRawDb().prepare('SELECT pinned FROM vibe_memories').get()).toEqual({ pinned: 0 });
});

test('a patch leaves out what is absent and clears what is null', () => {
  const db = getDb();
  db.insert(vibeMemories, { ...memory, id: 'a', taskId: 'task' });
  db.insert(vibeMemories, { ...memory, id: 'b', taskId: 'task' });

  expect(
    db.update(vibeMemories, { id: 'a' }, { taskId: null, title: undefined, pinned: true }),
  ).toBe(1);

  expect(db.one(vibeMemories, { id: 'a' })).toMatchObject({
    taskId: null,
    title: 'Title',
    pinned: true,
  });
  expect(db.one(vibeMemories, { id: 'b' })).toMatchObject({ taskId: 'task', pinned: false });
  // With no column to set, update returns before it builds any SQL, so the count is 0 although the
  // row exists.
  expect(db.update(vibeMemories, { id: 'a' }, {})).toBe(0);
});

test('an upsert inserts, or writes the given fields and keeps those that it is told to keep', () => {
  const db = getDb();
  db.upsert(vibeMemories, { ...memory, id: 'a', taskId: 'task' }, ['createdAt']);
  // It has no taskId, so the update does not name that column and the stored value survives.
  const again = { ...memory, id: 'a', title: 'New', createdAt: 'later', updatedAt: 'later' };

  expect(db.upsert(vibeMemories, again, ['createdAt'])).toMatchObject({
    title: 'New',
    taskId: 'task',
    createdAt: memory.createdAt,
    updatedAt: 'later',
  });
  expect(db.count(vibeMemories)).toBe(1);
});

test('names that the table does not have never reach the SQL', () => {
  const db = getDb();
  db.insert(vibeMemories, { ...memory, id: 'a' });
  // Spliced into an update, this key would give valid SQL, SET title = 1, content = ?, so no
  // syntax error would stop it. columnOf has to refuse the name first.
  const injected = JSON.parse('{ "title = 1, content": "x" }');

  expect(() => db.update(vibeMemories, { id: 'a' }, injected)).toThrow('stores no');
  expect(() => db.delete(vibeMemories, injected)).toThrow('stores no');
  expect(db.one(vibeMemories, { id: 'a' })).toMatchObject(memory);
});

test('conditions match a value, NULL, a flag and any of a list', () => {
  const db = getDb();
  db.insert(vibeMemories, { ...memory, id: 'a', taskId: 'one', pinned: true });
  db.insert(vibeMemories, { ...memory, id: 'b', taskId: 'two' });
  db.insert(vibeMemories, { ...memory, id: 'c' });
  const ids = (where: Parameters<typeof db.count<typeof vibeMemories>>[1]) =>
    db.list(vibeMemories, { where, order: ['id asc'] }).map(({ id }) => id);

  expect(ids({ taskId: 'one', pinned: true })).toEqual(['a']);
  expect(ids({ taskId: null })).toEqual(['c']);
  // The list is bound as one JSON text and unpacked by json_each, so the quote in the last entry
  // is merely compared with ids.
  expect(ids({ id: ['b', 'c', "' OR 1 --"] })).toEqual(['b', 'c']);
  // An empty list gives json_each no rows, so nothing matches, whereas {} matches every row.
  expect(ids({ id: [] })).toEqual([]);
  // json_each turns the JSON false into 0, the form in which a flag is stored.
  expect(db.count(vibeMemories, { pinned: [false] })).toBe(2);
});

test('a condition without its value changes nothing', () => {
  const db = getDb();
  db.insert(vibeMemories, { ...memory, id: 'a' });

  expect(() => db.delete(vibeMemories, { id: undefined })).toThrow('id has no value');
  expect(db.count(vibeMemories)).toBe(1);
  expect(db.delete(vibeMemories, {})).toBe(1);
});

test('lists are ordered, cut and paged', () => {
  const db = getDb();
  // The ids run from 9 down to 6, against the order of insertion, so rowid order cannot be
  // mistaken for id order.
  for (const [id, file] of ['z1', 'a2', 'a1', 'm1'].entries()) {
    db.insert(fileChanges, {
      id: String(9 - id),
      taskId: 'task',
      file,
      beforeHash: '',
      afterHash: '',
      timestamp: 'same',
    });
  }
  const files = (options: Parameters<typeof db.list<typeof fileChanges>>[1]) =>
    db.list(fileChanges, options).map(({ file }) => file);

  expect(files({ order: ['rowid asc'] })).toEqual(['z1', 'a2', 'a1', 'm1']);
  // Equal timestamps leave the order to the file: z1, m1, a2, a1. Skipping one and taking two
  // gives m1 and a2.
  expect(files({ order: ['timestamp desc', 'file desc'], limit: 2, offset: 1 })).toEqual([
    'm1',
    'a2',
  ]);
});

test('failures of SQLite carry the name of their result code', () => {
  const db = getDb();
  db.insert(vibeMemories, { ...memory, id: 'a' });
  const raw = getRawDb();

  const cases: [() => unknown, string][] = [
    [() => db.insert(vibeMemories, { ...memory, id: 'a' }), 'SQLITE_CONSTRAINT_PRIMARYKEY'],
    [
      () => raw.prepare('INSERT INTO schedules (id) VALUES (?)').run('a'),
      'SQLITE_CONSTRAINT_NOTNULL',
    ],
    [
      () =>
        raw
          .prepare("INSERT INTO task_attachments VALUES ('a','t','n','m',1,'k',0,0,0,0,'c')")
          .run(),
      'SQLITE_CONSTRAINT_FOREIGNKEY',
    ],
    [() => raw.prepare('SELECT nothing'), 'SQLITE_ERROR'],
  ];
  for (const [work, code] of cases) expect(work).toThrow(expect.objectContaining({ code }));
  expect(db.count(schedules)).toBe(0);
});
