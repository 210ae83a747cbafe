/*
 * Manages database connections, runs SQL against them and helps set up new databases. Designing
 * one takes two steps: a design is proposed first, and a separate call applies it to a connection.
 * Picking a file and creating an SQLite database are likewise separate calls, so the path passes
 * through the caller.
 */
import * as channels from '#shared/channels/data-sources';

import { createSqliteDatabase } from '../../data-sources/create-sqlite-database';
import { databaseSourceService as sources } from '../../data-sources/database-source-service';
import { applyDatabaseDesign } from '../../data-sources/design/apply-design';
import { proposeDatabaseDesign } from '../../data-sources/design/propose-design';
import { chooseDatabase, chooseNewDatabase } from '../../data-sources/sqlite-file-dialogs';
import { routesFor } from '../handle';

export const dataSourcesRoutes = routesFor(channels, {
  list: () => sources.list(),
  get: ({ id }) => sources.get(id),
  upsert: (config) => sources.upsert(config),
  remove: ({ id }) => sources.remove(id),
  test: (input, { signal }) => sources.test(input, signal),
  // Callers send only SQL text, hence the empty list. The signal goes inside an options object
  // here, unlike in test and introspect.
  query: ({ connectionId, sql }, { signal }) => sources.query(connectionId, sql, [], { signal }),
  introspect: ({ connectionId }, { signal }) => sources.introspect(connectionId, signal),
  pickFile: () => chooseDatabase(),
  pickSaveFile: ({ name }) => chooseNewDatabase(name),
  designGenerate: (request, { signal }) => proposeDatabaseDesign(request, signal),
  designApply: ({ connectionId, design }) => applyDatabaseDesign(connectionId, design),
  createSqlite: ({ name, filePath }) => createSqliteDatabase(name, filePath),
});
