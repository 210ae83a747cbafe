import { closeSync, existsSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

import { calendarDay } from '#shared/dashboards/date-value';
import type { DemoDataRefresh } from '#shared/demo-data/demo-data-calls';

import { buildDemoDatabase } from './build-demo-database';
import { carryOverEdits, LOCK_TIMEOUT_MS } from './carry-over-edits';
import { DEMO_DATABASE_SCHEMA_VERSION } from './schema';

/**
 * Makes the file anew unless it holds the data of this day. Whatever fails, the previous file stays
 * as it was: the new one takes its place at the very end.
 */
export function refreshDemoDatabase(file: string, now: Date): DemoDataRefresh {
  const stamp = `${DEMO_DATABASE_SCHEMA_VERSION}:${calendarDay(now)}`;
  if (readStamp(file) === stamp) return {};

  mkdirSync(dirname(file), { recursive: true });
  const draft = `${file}.${process.pid}.building`;
  rmSync(draft, { force: true });
  try {
    const editsLost = buildDraft(draft, file, now, stamp);
    flush(draft);
    // SQLite would apply what a crash has left of the previous file to the new one.
    for (const ending of ['-journal', '-wal', '-shm']) rmSync(file + ending, { force: true });
    renameSync(draft, file);
    return { stamp, editsLost };
  } catch (error) {
    rmSync(draft, { force: true });
    throw error;
  }
}

/** Names the schema and the day of the data in a file; nothing for a file that has none. */
export function readStamp(file: string): string | undefined {
  if (!existsSync(file)) return undefined;
  let db: DatabaseSync | undefined;
  try {
    db = new DatabaseSync(file, { readOnly: true, timeout: LOCK_TIMEOUT_MS });
    const row = db.prepare(`SELECT value FROM demo_meta WHERE key = 'stamp'`).get();
    return typeof row?.value === 'string' ? row.value : undefined;
  } catch {
    return undefined;
  } finally {
    db?.close();
  }
}

function buildDraft(draft: string, previous: string, now: Date, stamp: string): string | undefined {
  // A defensive connection would keep its journal, which a file that nobody else knows doesn't need.
  const db = new DatabaseSync(draft, { defensive: false });
  try {
    db.exec('PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF');
    buildDemoDatabase(db, now, stamp);
    return existsSync(previous) ? carryOverEdits(db, previous) : undefined;
  } finally {
    db.close();
  }
}

/** Nothing of it may still be on its way to the disk when it replaces the previous file. */
function flush(path: string): void {
  const file = openSync(path, 'r+');
  try {
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
}
