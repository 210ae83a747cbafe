/*
 * Reads the tables of a collection from the database file and turns them into bytes with a hash.
 * Rows lose the columns that stay here, untouched built-in records and secrets inside of columns,
 * and are sorted by id. Spec texts are read from the project folders once the database is closed.
 * The row helpers also serve the comparison, so that both sides are shaped alike.
 */
import { DatabaseSync } from 'node:sqlite';

import type { SyncCollectionId } from '#shared/channels/sync';
import { isBuiltInId } from '#shared/records/built-in';
import { SYNC_COLLECTIONS, type SyncedTable } from '#shared/sync/collections';
import type { OwnSnapshot, SyncedRow, SyncSnapshot } from '#shared/worker-calls/sync';

import { looksSensitive, portableRow } from './portable-row';
import { readSpecTexts } from './spec-texts';
import { contentHashOf, snapshotBytes } from './snapshot-text';

/** Takes a snapshot of the records as they are at one moment. */
export function readCollection(filePath: string, collection: SyncCollectionId): OwnSnapshot {
  const database = new DatabaseSync(filePath, { readOnly: true, timeout: 5000 });
  const tables: Record<string, SyncedRow[]> = {};
  const columns: Record<string, string[]> = {};
  let projects: SyncedRow[] = [];
  try {
    // One transaction lets all tables show the same state, even if somebody writes between two
    // reads. Closing the database ends it.
    database.exec('BEGIN');
    const untouched = new Set<unknown>();
    for (const table of SYNC_COLLECTIONS[collection].tables) {
      const known = columnsOf(database, table.name);
      // A missing table has no columns, so it gives an empty list of rows instead of a failing
      // query.
      const shared = known.filter((column) => !table.stays.includes(column));
      refuseSensitive(collection, table.name, shared);
      const rows = known.length > 0 ? readRows(database, table.name) : [];
      // The set is shared by all tables, and parts are left out by the id of their owner. So an
      // owner's table has to be listed before those of its parts.
      for (const row of rows) if (isUntouched(row)) untouched.add(row.id);
      // Kept with all columns, since the spec texts need workspace_root even where that column
      // does not travel.
      if (table.name === 'projects') projects = rows;
      columns[table.name] = shared;
      tables[table.name] = rows
        .filter((row) => !untouched.has(table.partOf ? row[table.partOf] : row.id))
        .map((row) => portableRow(table.name, pick(row, shared)))
        .sort(byId);
    }
  } finally {
    database.close();
  }
  const { files, left } = readSpecTexts(projects, tables['project_specs'] ?? []);
  const snapshot: SyncSnapshot = { version: 1, collection, tables, files };
  const bytes = snapshotBytes(snapshot);
  const isEmpty = hasNoRecords(snapshot);
  return { bytes, hash: contentHashOf(bytes), isEmpty, columns, left };
}

export const hasNoRecords = ({ tables }: SyncSnapshot): boolean =>
  Object.values(tables).every((rows) => rows.length === 0);

/**
 * Compares code units and not by locale, so the order is the same on every computer.
 */
export const byId = (one: SyncedRow, other: SyncedRow): number => (one.id < other.id ? -1 : 1);

export const pick = (row: SyncedRow, columns: readonly string[]): SyncedRow => ({
  id: row.id,
  ...Object.fromEntries(
    columns.flatMap((column) => {
      const value = row[column];
      // A missing column is left out and not set to null, which the comparison would take for a
      // change.
      return value === undefined ? [] : [[column, value]];
    }),
  ),
});

/** Whether a record comes with Orvane, or is a part of one that does. */
export const isBuiltIn = (row: SyncedRow, { partOf }: SyncedTable): boolean =>
  isBuiltInId(String(row.id)) || (partOf !== undefined && isBuiltInId(String(row[partOf])));

/** Every computer makes these by itself. They travel once somebody has changed them. */
const isUntouched = (row: SyncedRow): boolean =>
  isBuiltInId(String(row.id)) && row['created_at'] === row['updated_at'];

/** None when the file has no such table. */
const columnsOf = (database: DatabaseSync, table: string): string[] =>
  database
    .prepare('SELECT name FROM pragma_table_info(?)')
    .all(table)
    .map(({ name }) => String(name));

/** Nothing in the schema has another type than text and numbers. */
const readRows = (database: DatabaseSync, table: string): SyncedRow[] =>
  database.prepare(`SELECT * FROM ${table}`).all() as unknown as SyncedRow[];

/**
 * One such column stops the whole collection, before any row of that table is read.
 */
function refuseSensitive(collection: string, table: string, columns: readonly string[]): void {
  const found = columns.filter(looksSensitive).join(', ');
  if (!found) return;
  throw new Error(
    `Refusing to sync '${collection}': ${table} still carries ${found} after redaction. Add the column to this collection's redact list.`,
  );
}
