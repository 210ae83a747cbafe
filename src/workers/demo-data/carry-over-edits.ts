import { DatabaseSync } from 'node:sqlite';

import { messageOf } from '#shared/errors';

import { insertInto } from './insert-into';

/** How long somebody else may be writing to the previous file. */
export const LOCK_TIMEOUT_MS = 1000;

/** SQLite's codes for a damaged file, and for one that is no database. */
const UNREADABLE = [11, 26];

/**
 * Copies the tasks that the user added or changed into the new database, in place of the generated
 * ones with their keys. Answers why when the previous file is unreadable, which no later attempt can
 * change; every other failure is thrown, so that the previous file stays.
 */
export function carryOverEdits(db: DatabaseSync, previousFile: string): string | undefined {
  let edits;
  try {
    edits = readEdits(previousFile, taskColumns(db));
  } catch (error) {
    // The low byte is the kind of failure.
    if (!UNREADABLE.includes(Number(Object(error).errcode) & 0xff)) throw error;
    return messageOf(error);
  }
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
  return undefined;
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
