import { DatabaseSync } from 'node:sqlite';

import { messageOf } from '#shared/errors';

import { insertInto } from './insert-into';

/** How long somebody else may be writing to the previous file. */
export const LOCK_TIMEOUT_MS = 1000;

/** SQLite's codes for a damaged file, and for one that is no database. */
const UNREADABLE = [11, 26];

/**
 * Copies what is the user's own into the new database: tables that the samples don't have, and tasks
 * that were added or changed, in place of the generated ones with their keys. Answers why when the
 * previous file is unreadable, which no later attempt can change; every other failure is thrown, so
 * that the previous file stays.
 */
export function carryOverEdits(db: DatabaseSync, previousFile: string): string | undefined {
  try {
    copyTasks(db, previousFile);
    copyOwnTables(db, previousFile);
    return undefined;
  } catch (error) {
    // The low byte is the kind of failure.
    if (!UNREADABLE.includes(Number(Object(error).errcode) & 0xff)) throw error;
    return messageOf(error);
  }
}

function copyTasks(db: DatabaseSync, previousFile: string): void {
  const edits = readEdits(previousFile, taskColumns(db));
  db.exec('BEGIN');
  const removeGenerated = db.prepare('DELETE FROM dev_tasks WHERE task_key = ?');
  for (const { task_key: key } of edits) removeGenerated.run(key ?? null);
  const insert = insertInto(db, 'dev_tasks');
  for (const edit of edits) insert(edit);
  db.exec(`
    UPDATE dev_tasks
    SET sprint_id = coalesce((SELECT id FROM sprints WHERE name = dev_tasks.sprint), sprint_id)
    WHERE user_edited = 1;
    COMMIT`);
}

const quoted = (name: string): string => `"${name.replaceAll('"', '""')}"`;

/** With their rows, indexes and triggers, and with the views over them. */
function copyOwnTables(db: DatabaseSync, previousFile: string): void {
  // Rows may come before those that they refer to.
  db.exec(`PRAGMA foreign_keys = OFF; PRAGMA busy_timeout = ${LOCK_TIMEOUT_MS}`);
  db.prepare('ATTACH ? AS previous').run(previousFile);
  const own = db
    .prepare(
      `SELECT type, name, sql FROM previous.sqlite_schema
      WHERE sql IS NOT NULL AND name NOT GLOB 'sqlite_*'
        AND tbl_name NOT IN (SELECT name FROM main.sqlite_schema)
        AND name NOT IN (SELECT name FROM pragma_table_list WHERE schema = 'previous' AND type = 'shadow')
      ORDER BY type <> 'table', rowid`,
    )
    .all();
  // Generated columns are not among these.
  const columnsOf = db.prepare(`SELECT name FROM pragma_table_info(?, 'previous') ORDER BY cid`);
  db.exec('BEGIN');
  for (const { type, name, sql } of own) {
    db.exec(String(sql));
    if (type !== 'table') continue;
    const table = quoted(String(name));
    const columns = columnsOf.all(String(name)).map((column) => quoted(String(column.name)));
    db.exec(
      `INSERT INTO main.${table} (${columns.join()}) SELECT ${columns.join()} FROM previous.${table}`,
    );
  }
  db.exec('COMMIT');
}

/** Nothing from a file whose tasks lack one of the columns. */
function readEdits(file: string, columns: readonly string[]) {
  // Not opened read-only: a change that a crash cut short has to be undone first.
  const previous = new DatabaseSync(file, { timeout: LOCK_TIMEOUT_MS });
  try {
    const known = new Set(taskColumns(previous));
    if (!columns.every((column) => known.has(column))) return [];
    const statement = previous.prepare(
      `SELECT ${columns.join(', ')} FROM dev_tasks WHERE user_edited = 1 ORDER BY rowid`,
    );
    statement.setReadBigInts(true);
    return statement.all();
  } finally {
    previous.close();
  }
}

/** Without the row's own number, which it gets anew. */
const taskColumns = (db: DatabaseSync): string[] =>
  db
    .prepare(`SELECT name FROM pragma_table_info('dev_tasks') WHERE name <> 'id' ORDER BY cid`)
    .all()
    .map(({ name }) => String(name));
