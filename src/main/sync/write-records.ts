import { movesElsewhere } from '#shared/connectors/moves-elsewhere';
import { withSecretValues } from '#shared/connectors/secret-values';
import type { Arrival, SyncedRow } from '#shared/worker-calls/sync';

import type { Statement, Values } from '../database/connection';
import { getRawDb, now, withTransaction } from '../database/client';
import { managedOAuthService } from '../integrations/managed-oauth-service';

/** What a row holds besides the columns that came. */
type Complete = (row: SyncedRow, own: SyncedRow | undefined) => SyncedRow;

/** By table: what this computer adds to a record from elsewhere, or keeps of its own. */
const COMPLETIONS: Readonly<Record<string, Complete>> = {
  workflow_definitions: keepLogins,
  workflow_versions: keepLogins,
  api_integrations: keepKeys,
  projects: (row, own) => (own ? row : { ...row, updated_at: now() }),
  project_specs: (row, own) => (own ? row : { ...row, updated_at: now() }),
};

/** Columns whose values no two records share, though they may have moved from one to another. */
const UNIQUE: Readonly<Record<string, string>> = {
  knowledge_documents: 'source_key = NULL',
  app_categories: "name = 'moving ' || id",
};

export interface Written {
  /** How many records were written or removed. */
  readonly rows: number;
  /** The documents whose texts have changed. */
  readonly newTexts: readonly string[];
}

let receiving = false;

/** Whether what is being written comes from another computer. */
export const isReceiving = (): boolean => receiving;

/**
 * Writes what has changed, and nothing else, in one transaction with `alongside`. `folders` has those
 * of new projects.
 */
export function writeRecords(
  arrival: Arrival,
  folders: ReadonlyMap<string, string>,
  alongside: () => void,
): Written {
  receiving = true;
  try {
    return withTransaction(() => {
      const written = write(arrival, folders);
      alongside();
      return written;
    });
  } finally {
    receiving = false;
  }
}

function write({ tables }: Arrival, folders: ReadonlyMap<string, string>): Written {
  const db = getRawDb();
  const newTexts = documentsWithNewTexts(tables);
  let count = 0;
  for (const { name, removed, rows } of tables.toReversed()) {
    const unique = UNIQUE[name];
    const changed = rows.map(({ id }) => id);
    if (unique) db.prepare(`UPDATE ${name} SET ${unique} WHERE ${AMONG}`).run(list(changed));
    count += db.prepare(`DELETE FROM ${name} WHERE ${AMONG}`).run(list(removed)).changes;
    if (name === 'api_integrations') removed.forEach(managedOAuthService.removeIntegration);
  }
  const prepare = preparedOnce();
  for (const { name, rows } of tables) {
    for (const row of rows) {
      const own = prepare(`SELECT * FROM ${name} WHERE id = ?`).get(row.id) as
        SyncedRow | undefined;
      const folder = name === 'projects' ? folders.get(row.id) : undefined;
      const complete = COMPLETIONS[name]?.(row, own) ?? row;
      const whole = folder === undefined ? complete : { ...complete, workspace_root: folder };
      store(prepare, name, whole, own);
      count++;
    }
  }
  for (const id of newTexts) takeNewText(id);
  return { rows: count, newTexts };
}

const AMONG = 'id IN (SELECT value FROM json_each(?))';
const list = (ids: readonly string[]): string => JSON.stringify(ids);

type Prepare = (sql: string) => Statement;

/** Thousands of rows may come, and nothing else runs until they are stored. */
function preparedOnce(): Prepare {
  const statements = new Map<string, Statement>();
  return (sql) => {
    const statement = statements.get(sql) ?? getRawDb().prepare(sql);
    statements.set(sql, statement);
    return statement;
  };
}

/** The names of columns are those of the table here, whatever came. */
function store(prepare: Prepare, table: string, row: SyncedRow, own: SyncedRow | undefined): void {
  const columns = Object.keys(row);
  const values: Values = Object.values(row);
  if (own) {
    const changes = columns.map((column) => `${column} = ?`).join(', ');
    prepare(`UPDATE ${table} SET ${changes} WHERE id = ?`).run(...values, row.id);
  } else {
    const places = columns.map(() => '?').join(', ');
    prepare(`INSERT INTO ${table} (${columns.join(', ')}) VALUES (${places})`).run(...values);
  }
}

function documentsWithNewTexts(tables: Arrival['tables']): string[] {
  const chunks = tables.find(({ name }) => name === 'knowledge_chunks');
  if (!chunks) return [];
  const removed = getRawDb()
    .prepare(`SELECT DISTINCT document_id FROM knowledge_chunks WHERE ${AMONG}`)
    .all(list(chunks.removed))
    .map((row) => row['document_id']);
  const written = chunks.rows.map((row) => row['document_id']);
  return [...new Set([...removed, ...written].map(String))];
}

/** The build that there is goes on to answer until the new text has one. */
const takeNewText = (documentId: string): void =>
  void getRawDb()
    .prepare(
      `UPDATE knowledge_documents
       SET chunk_count = (SELECT count(*) FROM knowledge_chunks WHERE document_id = ?1),
         content_version = content_version + 1, index_status = 'reindex_required', index_error = NULL
       WHERE id = ?1`,
    )
    .run(documentId);

const ADDRESS = /(?<=\bhttps?:\/\/)(orvane-sealed:[\w+/=]+@)?([^\s"'\\<>{}]+)/gi;

/** Logins never travel: each stays where its address still stands. */
function keepLogins(row: SyncedRow, own: SyncedRow | undefined): SyncedRow {
  const text = row['json_content'];
  if (!own || typeof text !== 'string') return row;
  const logins = new Map(
    Array.from(String(own['json_content']).matchAll(ADDRESS), ([, login, address]) => [
      address,
      login,
    ]),
  );
  const withLogins = text.replace(
    ADDRESS,
    (_, __, address: string) => (logins.get(address) ?? '') + address,
  );
  return { ...row, json_content: withLogins };
}

/** A key was given for one way to sign in, and for one address. */
function keepKeys(row: SyncedRow, own: SyncedRow | undefined): SyncedRow {
  if (!own) return row;
  const is = (column: string) => String(row[column] ?? own[column]);
  const signsInElsewhere =
    own['auth_type'] !== is('auth_type') || movesElsewhere(String(own['base_url']), is('base_url'));
  if (signsInElsewhere) {
    managedOAuthService.forgetSecrets(row.id);
    return { ...row, auth_value: null };
  }
  const parts = (from: (column: string) => string) => ({
    headers: JSON.parse(from('headers_json')),
    endpoints: JSON.parse(from('endpoints_json')),
  });
  const { headers, endpoints } = withSecretValues(
    parts(is),
    parts((column) => String(own[column])),
  );
  return {
    ...row,
    headers_json: JSON.stringify(headers),
    endpoints_json: JSON.stringify(endpoints),
  };
}
