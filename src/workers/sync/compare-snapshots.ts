/*
 * Compares an arriving snapshot of a collection with the own one and lists what has to change,
 * without writing anything. Both are parsed and checked, then matched table by table through the
 * ids of their rows, once the arriving rows are cut down to the shared columns. The merged spec
 * rows then decide which files change, so tables have to come before files. Last, the merged
 * tables and texts are hashed.
 */
import type { SyncCollectionId } from '#shared/channels/sync';
import { SYNC_COLLECTIONS, type SyncedTable } from '#shared/sync/collections';
import type {
  Arrival,
  ArrivingFile,
  ArrivingRecords,
  OwnSnapshot,
  SyncedRow,
  SyncSnapshot,
} from '#shared/worker-calls/sync';

import { portableRow } from './portable-row';
import { byId, hasNoRecords, isBuiltIn, pick } from './read-collection';
import { contentHashOf, snapshotBytes } from './snapshot-text';
import { fileKey } from './spec-texts';

/** Finds what has to change here, so that only that is written. */
export function compareSnapshots(
  { bytes, columns }: Pick<OwnSnapshot, 'bytes' | 'columns'>,
  payload: Uint8Array,
  collection: SyncCollectionId,
): Arrival {
  const own = parse(bytes, collection);
  const incoming = parse(payload, collection);
  const after: Record<string, SyncedRow[]> = {};
  const tables = SYNC_COLLECTIONS[collection].tables.map((table): ArrivingRecords => {
    const { name } = table;
    const ownRows = new Map((own.tables[name] ?? []).map((row) => [row.id, row]));
    // A version of Orvane that does not know a table says nothing about its records.
    const came = incoming.tables[name]
      ?.map((row) => portableRow(name, pick(normalised(row), columns[name] ?? [])))
      .filter((row) => ownRows.has(row.id) || hasText(table, row, incoming));
    // When the table did not come, nothing is removed or changed, and the own rows go into the
    // result as they are.
    const ids = new Set(came?.map(({ id }) => id));
    const removed = [...ownRows.values()].filter(
      (row) => came && !ids.has(row.id) && mayGo(table, row, own, incoming),
    );
    // Only columns that came are compared, so one that the sender lacks is no difference. If the
    // own row has name 'x' and note 'n' and name 'y' arrives, the row counts as changed, and the
    // merge below gives name 'y' with note 'n'.
    const rows = (came ?? []).filter((row) => {
      const before = ownRows.get(row.id);
      return !before || Object.keys(row).some((column) => row[column] !== before[column]);
    });
    for (const { id } of removed) ownRows.delete(id);
    for (const row of rows) ownRows.set(row.id, { ...ownRows.get(row.id), ...row });
    // New rows joined the map at its end, and the hash depends on the order of rows.
    after[name] = [...ownRows.values()].sort(byId);
    return { name, removed: removed.map(({ id }) => id), rows };
  });
  const files = changedFiles(own, incoming, after['project_specs'] ?? []);
  const texts = { ...own.files };
  // A spec known under this path but without an own text stays out of the hashed texts, though its
  // file is still listed.
  for (const { projectId, fileName, text, before, isKnown } of files) {
    if (text === null) delete texts[`${projectId}/${fileName}`];
    else if (before !== null || !isKnown) texts[`${projectId}/${fileName}`] = text;
  }
  // Specs that went together with their project have no deletion in the list, so their texts are
  // dropped here.
  const known = new Set((after['project_specs'] ?? []).map(fileKey));
  const remaining = Object.entries(texts).filter(([key]) => known.has(key));
  const result = { ...own, tables: after, files: Object.fromEntries(remaining) };
  return {
    tables,
    files,
    hash: contentHashOf(snapshotBytes(result)),
    isEmpty: hasNoRecords(incoming),
  };
}

function parse(bytes: Uint8Array, collection: SyncCollectionId): SyncSnapshot {
  const snapshot: Partial<SyncSnapshot> | null = JSON.parse(Buffer.from(bytes).toString());
  const { tables, files = {} } = snapshot ?? {};
  // Ids have to be strings because they serve as map keys and are sorted.
  const sound =
    snapshot?.version === 1 &&
    tables &&
    Object.values(tables).every(
      (rows) => Array.isArray(rows) && rows.every((row) => typeof row?.id === 'string'),
    ) &&
    Object.values(files).every((text) => typeof text === 'string');
  if (!sound) throw new Error(`Unrecognised sync payload for '${collection}'.`);
  return { version: 1, collection, tables, files };
}

/** As the database would give the values back. */
const normalised = (row: Readonly<Record<string, unknown>>): SyncedRow => {
  // For example, true becomes 1 and ['a'] becomes the text '["a"]'. Without this, equal records
  // would differ in the strict comparison.
  const values = Object.entries(row).map(([column, value]) => {
    if (typeof value === 'boolean') return [column, value ? 1 : 0];
    return [column, typeof value === 'object' && value ? JSON.stringify(value) : value];
  });
  return { id: String(row['id']), ...Object.fromEntries(values) };
};

/** A new spec without its text would be taken for one whose file the user has deleted. */
const hasText = ({ name }: SyncedTable, row: SyncedRow, { files }: SyncSnapshot): boolean =>
  name !== 'project_specs' || files[fileKey(row)] !== undefined;

function mayGo(table: SyncedTable, row: SyncedRow, own: SyncSnapshot, incoming: SyncSnapshot) {
  if (isBuiltIn(row, table)) return false;
  // What could not travel is missing elsewhere because of that.
  const isProjectGone = !incoming.tables['projects']?.some(({ id }) => id === row['project_id']);
  return hasText(table, row, own) || isProjectGone;
}

/** The specs whose texts differ, and the files whose specs have gone or have another name now. */
function changedFiles(
  own: SyncSnapshot,
  incoming: SyncSnapshot,
  specs: readonly SyncedRow[],
): ArrivingFile[] {
  const before = new Map((own.tables['project_specs'] ?? []).map((row) => [row.id, row]));
  const files = new Map<string, ArrivingFile>();
  const add = (spec: SyncedRow, text: string | null) => {
    const key = fileKey(spec);
    const former = before.get(spec.id);
    files.set(key, {
      projectId: String(spec['project_id']),
      fileName: String(spec['file_name']),
      before: own.files[key] ?? null,
      text,
      isKnown: former !== undefined && fileKey(former) === key,
    });
  };
  const projects = new Set(incoming.tables['projects']?.map(({ id }) => id));
  // Each own file of a project that still exists is first marked for deletion. The next loop
  // overwrites the mark where a spec still uses the path. After a rename from a.md to b.md, the
  // mark on a.md stays and b.md gets the text.
  for (const spec of before.values()) {
    if (own.files[fileKey(spec)] !== undefined && projects.has(String(spec['project_id']))) {
      add(spec, null);
    }
  }
  for (const spec of specs) {
    const former = before.get(spec.id);
    // A renamed spec that came without a text keeps the one from its former path.
    const text = incoming.files[fileKey(spec)] ?? (former && own.files[fileKey(former)]);
    // With no text on either side, a mark left on this path by another spec must not delete the
    // file.
    if (text === undefined) files.delete(fileKey(spec));
    else add(spec, text);
  }
  return [...files.values()].filter(({ before, text }) => before !== text);
}
