import { rmSync } from 'node:fs';
import { join } from 'node:path';

import { beforeEach, expect, test } from 'vitest';

import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { applyColumnMigrations } from './column-migrations';
import { Connection } from './connection';
import { applyDataMigrations, applyLegacyProjectAssuranceMigration } from './data-migrations';
import { openDatabaseFile } from './open-database-file';
import { Records } from './records';
import { openLogins } from './repos/repository-address';
import { knowledgeDocuments } from './schema/knowledge';
import { flag, integer, table, text } from './table';
import { TABLES } from './tables';

const filePath = join(useTemporaryDataFolder(), 'orvane.db');

beforeEach(() => rmSync(filePath, { force: true }));

/** A file of an earlier version, made by `script` alone. */
function earlierFile(script: string): void {
  const db = new Connection(filePath);
  db.exec(script);
  db.close();
}

const names = (db: Connection, type: string) =>
  db
    .prepare("SELECT name FROM sqlite_schema WHERE type = ? AND name NOT LIKE 'sqlite_%'")
    .all(type)
    .map(({ name }) => name);

test('a new file has every table with all of its columns, the indexes and the markers', () => {
  const db = openDatabaseFile(filePath);

  expect(names(db, 'table')).toEqual(TABLES.map(({ name }) => name));
  const indexes = TABLES.flatMap((table) => Object.keys(table.indexes));
  expect(names(db, 'index').toSorted()).toEqual(indexes.toSorted());
  for (const { name, fields } of TABLES) {
    const columns = db.pragma(`table_info(${name})`).map((column) => column['name']);
    expect(columns.toSorted()).toEqual(fields.map(({ column }) => column).toSorted());
  }
  const markers = db.prepare('SELECT * FROM settings').all();
  expect(markers.map(({ key }) => key)).toEqual([
    'migration.projectAssuranceLegacyCompletion.v1',
    'migration.knowledgeIndexLifecycle.v1',
    'migration.knowledgeModelRouting.v2',
    'migration.projectSpecBuildHistory.v1',
    'migration.wholeTaskSheet.v1',
    'migration.sealedLogins.v1',
    'migration.sealedTypedKeys.v1',
  ]);
  expect(JSON.parse(String(markers[3]?.['value']))).toEqual({
    migratedAt: expect.stringMatching(/Z$/),
    backfilledSpecs: 0,
  });
  db.close();
});

test('a second open changes nothing', () => {
  openDatabaseFile(filePath).close();
  const db = openDatabaseFile(filePath);
  const changes = () => db.prepare('SELECT total_changes() AS n').get()?.['n'];
  expect(changes()).toBe(0);
  db.close();
});

test('knowledge of an earlier version gets its new columns and waits for a new index', () => {
  earlierFile(`
    CREATE TABLE knowledge_documents (id TEXT PRIMARY KEY, title TEXT NOT NULL,
      source TEXT NOT NULL DEFAULT 'manual', uri TEXT, tags TEXT NOT NULL DEFAULT '[]',
      chunk_count INTEGER NOT NULL DEFAULT 0, created_at TEXT NOT NULL, updated_at TEXT NOT NULL);
    INSERT INTO knowledge_documents (id, title, chunk_count, created_at, updated_at)
      VALUES ('full', 'Full', 3, 'then', 'then'), ('empty', 'Empty', 0, 'then', 'then');`);

  const db = openDatabaseFile(filePath);

  const documents = db.prepare('SELECT * FROM knowledge_documents').all();
  expect(documents).toMatchObject([
    { id: 'full', index_status: 'reindex_required', content_version: 1, verbatim_passage_limit: 3 },
    { id: 'empty', index_status: 'not_indexed', index_version: 0, enhance_with_ai: 1 },
  ]);
  expect(Object.keys(documents[0] ?? {}).toSorted()).toEqual(
    knowledgeDocuments.fields.map(({ column }) => column).toSorted(),
  );
  db.close();
});

test('an older file takes whatever columns were added to a table, and keeps its rows', () => {
  earlierFile(`
    CREATE TABLE notes (id TEXT PRIMARY KEY);
    INSERT INTO notes VALUES ('one'), ('two');`);
  const notes = table('notes', {
    id: text('PRIMARY KEY'),
    comment: text(),
    colour: text("NOT NULL DEFAULT 'red'"),
    title: text('NOT NULL'),
    size: integer('NOT NULL'),
    pinned: flag('NOT NULL'),
    slug: text('NOT NULL UNIQUE'),
    parentId: text('NOT NULL REFERENCES notes(id)'),
  });
  const db = new Connection(filePath);
  const records = new Records(db);
  const later = { title: 'New', size: 3, pinned: true, slug: 'new', parentId: 'one' };

  applyColumnMigrations(db, [notes]);
  applyColumnMigrations(db, [notes]);
  records.insert(notes, { id: 'three', ...later });

  const before = { comment: null, colour: 'red', title: '', size: 0, pinned: false, slug: null };
  expect(records.list(notes)).toEqual([
    { id: 'one', ...before, parentId: null },
    { id: 'two', ...before, parentId: null },
    { id: 'three', comment: null, colour: 'red', ...later },
  ]);
  expect(() => records.insert(notes, { id: 'four', ...later })).toThrow('UNIQUE');
  db.close();
});

test('no column leaves its default to SQLite, which cannot add such a column to older files', () => {
  const computed = TABLES.flatMap(({ name, fields }) =>
    fields
      .filter(({ definition }) => /DEFAULT (\(|CURRENT)/.test(definition))
      .map(({ column }) => `${name}.${column}`),
  );
  // These two were there from the first file on.
  expect(computed).toEqual(['workflow_definitions.created_at', 'workflow_definitions.updated_at']);
});

test('a marker that is gone lets its migration run once more', () => {
  const db = openDatabaseFile(filePath);
  db.exec(`
    DELETE FROM settings WHERE key IN
      ('migration.projectAssuranceLegacyCompletion.v1', 'migration.projectSpecBuildHistory.v1');
    INSERT INTO project_specs (id, project_id, file_name, kind, title, status, assurance_status,
      built_at, created_at, updated_at)
    VALUES
      ('old', 'p', 'f', 'spec', 't', 'done', 'not_started', NULL, 'then', 'then'),
      ('failed', 'p', 'f', 'spec', 't', 'done', 'failed', 'built', 'then', 'then'),
      ('open', 'p', 'f', 'spec', 't', 'queued', 'not_started', NULL, 'then', 'then'),
      ('skill', 'p', 'f', 'skill', 't', 'done', 'not_started', NULL, 'then', 'then');`);

  expect(applyLegacyProjectAssuranceMigration(db, 'marker', 'now')).toBe(1);
  applyDataMigrations(db);
  applyDataMigrations(db);

  expect(
    db.prepare('SELECT id, assurance_status, built_at, updated_at FROM project_specs').all(),
  ).toMatchObject([
    { id: 'old', assurance_status: 'grandfathered', built_at: 'now', updated_at: 'now' },
    { id: 'failed', assurance_status: 'failed', built_at: 'built', updated_at: 'then' },
    { id: 'open', assurance_status: 'not_started', built_at: null },
    { id: 'skill', assurance_status: 'not_started', built_at: null },
  ]);
  expect(db.prepare("SELECT value FROM settings WHERE id = 'marker'").get()).toEqual({
    value: '{"migratedAt":"now","grandfatheredSpecs":1}',
  });
  db.close();
});

test('a data change that fails leaves neither the change nor its marker', () => {
  const db = openDatabaseFile(filePath);
  db.exec(`
    DELETE FROM settings;
    INSERT INTO project_specs (id, project_id, file_name, title, status, created_at, updated_at)
      VALUES ('old', 'p', 'f', 't', 'done', 'then', 'then');
    INSERT INTO settings VALUES ('taken', 'other', '')`);

  expect(() => applyLegacyProjectAssuranceMigration(db, 'taken')).toThrow('UNIQUE');

  expect(db.prepare('SELECT assurance_status FROM project_specs').get()).toEqual({
    assurance_status: 'not_started',
  });
  expect(applyLegacyProjectAssuranceMigration(db)).toBe(1);
  db.close();
});

test('logins that workflows hold in clear are sealed', () => {
  const db = openDatabaseFile(filePath);
  const json = '{"url":"https://ada:hunter2@a.test/b.git","other":"https://a.test/@b"}';
  db.exec(`
    INSERT INTO workflow_definitions (id, name, version, enabled, json_content, created_at, updated_at)
      VALUES ('w', 'Name', '1.0.0', 1, '${json}', '', '');
    DELETE FROM settings WHERE key = 'migration.sealedLogins.v1'`);
  applyDataMigrations(db);
  const stored = String(
    db.prepare('SELECT json_content FROM workflow_definitions').get()?.['json_content'],
  );
  expect(stored).not.toContain('hunter2');
  expect(openLogins(stored, 'w')).toBe(json);
  db.close();
});

test('keys that were typed in as headers are sealed, once', () => {
  const db = openDatabaseFile(filePath);
  const headers = JSON.stringify([
    { key: 'X-Api-Key', value: 'hunter2' },
    { key: 'Accept', value: 'text/html' },
  ]);
  db.exec(`
    INSERT INTO api_integrations (id, name, headers_json, endpoints_json, created_at, updated_at)
      VALUES ('a', 'Name', '${headers}', '{', '', '');
    DELETE FROM settings WHERE key = 'migration.sealedTypedKeys.v1'`);
  applyDataMigrations(db);
  const row = db.prepare('SELECT headers_json, endpoints_json FROM api_integrations').get();
  expect(row).toMatchObject({ endpoints_json: '{' });
  expect(row?.['headers_json']).not.toContain('hunter2');
  expect(row?.['headers_json']).toContain('text/html');
  db.close();
});
