import { randomUUID } from 'node:crypto';

import { createLogger } from '../core/logger';
import type { Connection } from './connection';
import { sealLogins } from './repos/repository-address';
import { sealHeaders, sealKeys } from './repos/typed-keys';
import { now, safeParse } from './values';

const log = createLogger('database');

interface DataMigration {
  /** The settings key that records that the migration ran. */
  marker: string;
  /** Changes the stored rows and tells how many. */
  change: (db: Connection, time: string) => number;
  /** Name of that number in the marker. */
  countName: string;
  message: string;
  /** Name of that number in the log. */
  logName: string;
}

/** Completions from before verification existed stay accepted, without claiming a verification. */
export const applyLegacyProjectAssuranceMigration = once({
  marker: 'migration.projectAssuranceLegacyCompletion.v1',
  change: (db, time) =>
    db
      .prepare(
        `UPDATE project_specs SET assurance_status = 'grandfathered', updated_at = ?
         WHERE kind = 'spec' AND status = 'done' AND assurance_status = 'not_started'`,
      )
      .run(time).changes,
  countName: 'grandfatheredSpecs',
  message: 'Preserved legacy project completions without claiming retroactive verification',
  logName: 'grandfatheredSpecs',
});

export const applyKnowledgeIndexStateMigration = once({
  marker: 'migration.knowledgeIndexLifecycle.v1',
  change: (db) =>
    db
      .prepare(
        `UPDATE knowledge_documents
         SET index_status = iif(chunk_count > 0, 'reindex_required', 'not_indexed')`,
      )
      .run().changes,
  countName: 'documents',
  message: 'Existing knowledge marked for reindexing under the versioned index lifecycle',
  logName: 'documents',
});

export const applyKnowledgeModelRoutingMigration = once({
  marker: 'migration.knowledgeModelRouting.v2',
  change: (db) =>
    db
      .prepare(
        `UPDATE knowledge_documents SET index_status = 'reindex_required'
         WHERE index_status = 'indexed'`,
      )
      .run().changes,
  countName: 'documents',
  message: 'Existing knowledge marked for reindexing into model-specific collections',
  logName: 'documents',
});

export const applySpecBuildHistoryBackfill = once({
  marker: 'migration.projectSpecBuildHistory.v1',
  change: (db) =>
    db
      .prepare(
        `UPDATE project_specs SET built_at = updated_at
         WHERE kind = 'spec' AND status = 'done' AND built_at IS NULL`,
      )
      .run().changes,
  countName: 'backfilledSpecs',
  message: 'Recorded a build time for specs completed before build history was tracked',
  logName: 'specs',
});

/** Columns with JSON in which addresses may hold logins. */
const PLACES_OF_LOGINS = [
  ['workflow_definitions', 'json_content'],
  ['workflow_versions', 'json_content'],
  ['tasks', 'workflow_snapshot'],
  ['tasks', 'input_json'],
] as const;

export const applyLoginSealing = once({
  marker: 'migration.sealedLogins.v1',
  change: (db) =>
    PLACES_OF_LOGINS.flatMap(([table, column]) => {
      const update = db.prepare(`UPDATE ${table} SET ${column} = ? WHERE rowid = ?`);
      return db
        .prepare(`SELECT rowid, ${column} AS text FROM ${table} WHERE ${column} LIKE '%://%:%@%'`)
        .all()
        .map(({ rowid = null, text }) => {
          const sealed = sealLogins(String(text));
          return sealed === text ? 0 : update.run(sealed, rowid).changes;
        });
    }).reduce((sum, changed) => sum + changed, 0),
  countName: 'rows',
  message: 'Sealed the logins that stood in addresses of workflows',
  logName: 'rows',
});

/** Task Trackers of earlier versions leave out the newest tasks of a long sheet. */
export const applyWholeTaskSheet = once({
  marker: 'migration.wholeTaskSheet.v1',
  change: (db) =>
    db
      .prepare(
        `UPDATE dashboards
         SET definition_json = replace(definition_json, '"Tasks!A2:K500"', '"Tasks!A2:K"')
         WHERE instr(definition_json, '"Tasks!A2:K500"') > 0`,
      )
      .run().changes,
  countName: 'dashboards',
  message: 'Dashboards read all rows of the task sheet',
  logName: 'dashboards',
});

/** Columns with lists in which people have typed keys. */
const PLACES_OF_KEYS = [
  [
    'api_integrations',
    'headers_json',
    (headers: []) => sealKeys({ headers, endpoints: [] }).headers,
  ],
  [
    'api_integrations',
    'endpoints_json',
    (endpoints: []) => sealKeys({ headers: [], endpoints }).endpoints,
  ],
  ['providers', 'extra_headers', sealHeaders],
] as const;

export const applyTypedKeySealing = once({
  marker: 'migration.sealedTypedKeys.v1',
  change: (db) =>
    PLACES_OF_KEYS.flatMap(([table, column, seal]) => {
      const update = db.prepare(`UPDATE ${table} SET ${column} = ? WHERE rowid = ?`);
      return db
        .prepare(`SELECT rowid, ${column} AS text FROM ${table}`)
        .all()
        .map(({ rowid = null, text }) => {
          const list = safeParse<unknown>(String(text), null);
          if (!Array.isArray(list)) return 0;
          const sealed = JSON.stringify(seal(list as []));
          return sealed === JSON.stringify(list) ? 0 : update.run(sealed, rowid).changes;
        });
    }).reduce((sum, changed) => sum + changed, 0),
  countName: 'rows',
  message: 'Sealed the keys that were typed into headers and parameters',
  logName: 'rows',
});

/** Runs the migrations that the file has not seen yet. */
export function applyDataMigrations(db: Connection): void {
  applyLegacyProjectAssuranceMigration(db);
  applyKnowledgeIndexStateMigration(db);
  applyKnowledgeModelRoutingMigration(db);
  applySpecBuildHistoryBackfill(db);
  applyWholeTaskSheet(db);
  for (const seal of [applyLoginSealing, applyTypedKeySealing]) {
    try {
      seal(db);
    } catch (error) {
      // The key may come back: the next start tries again.
      log.warn('Logins and keys that were typed in could not be sealed', { error });
    }
  }
}

/** The migration as a function that works once per file and returns the number of rows changed. */
function once({ marker, change, countName, message, logName }: DataMigration) {
  return (db: Connection, markerId: string = randomUUID(), time = now()): number => {
    if (db.prepare('SELECT 1 FROM settings WHERE key = ?').get(marker)) return 0;
    const count = db.transaction(() => {
      const changed = change(db, time);
      db.prepare('INSERT INTO settings (id, key, value) VALUES (?, ?, ?)').run(
        markerId,
        marker,
        JSON.stringify({ migratedAt: time, [countName]: changed }),
      );
      return changed;
    });
    if (count > 0) log.info(message, { [logName]: count });
    return count;
  };
}
