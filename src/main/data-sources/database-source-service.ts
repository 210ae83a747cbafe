import { connectorInUseMessage } from '#shared/connectors/connector-references';
import { validateDatabaseConnection } from '#shared/data-sources/connection-fields';
import type {
  DatabaseConnection,
  DatabaseConnectionInput,
  DatabaseQueryResult,
  DatabaseTable,
  DatabaseTest,
} from '#shared/records/data-source';
import { messageOf } from '#shared/errors';
import { connectionIdFromConnector } from '#shared/steps/database/database-connector';

import { recordAudit } from '../audit/audit';
import { decryptSecret, encryptSecret } from '../core/crypto';
import { Id } from '../core/ids';
import { createLogger } from '../core/logger';
import { getDb, now } from '../database/client';
import { databaseConnections } from '../database/schema/integrations';
import type { RecordOf } from '../database/table';
import { connectorUsageService } from '../integrations/connector-usage-service';
import { introspectTables } from './catalogue';
import { serverVersion } from './server-version';
import type { DatabaseOperationRequest, DatabaseOperationResult } from './operations/operation';
import { executeDatabaseOperation } from './operations/run-operation';
import type { ResolvedDatabaseConnection } from './resolved-connection';
import { runReadOnlyQuery, type QueryValues } from './run-read-only-query';
import { closeSessionsOf } from './session-pool';

type Row = RecordOf<typeof databaseConnections>;

/** What a test is about: a saved connection, or what is in the editor's fields. */
export interface TestedConnection {
  readonly id?: string;
  readonly config?: DatabaseConnectionInput;
}

export interface QueryOptions {
  readonly maxRows?: number;
  readonly signal?: AbortSignal;
}

const GONE = 'That database connection no longer exists.';

const log = createLogger('data-sources');

/** The user's connections to databases of their own. Passwords never leave this process. */
export const databaseSourceService = {
  list: (): DatabaseConnection[] => getDb().list(databaseConnections).map(toView),

  get(id: string): DatabaseConnection | null {
    const row = rowOf(id);
    return row && toView(row);
  },

  /** Fails when there is none. The reference is one as `query` takes it. */
  find: (reference: string): DatabaseConnection => toView(connectionRow(reference)),

  /** Creates or changes a connection. Writes are off unless `readOnly` is given as false. */
  upsert(config: DatabaseConnectionInput): DatabaseConnection {
    assertComplete(config);
    const name = config.name.trim();
    const existing = config.id ? rowOf(config.id) : null;
    const id = existing?.id ?? (config.id || Id.databaseConnection());
    const namesake = getDb()
      .list(databaseConnections)
      .find((row) => row.id !== id && sameText(row.name, name));
    if (namesake) {
      throw new Error(
        `A database connection named "${namesake.name}" already exists. Choose a different name.`,
      );
    }
    const time = now();
    const row = getDb().upsert(databaseConnections, {
      id,
      name,
      engine: config.engine,
      host: config.host?.trim() || null,
      port: config.port ?? null,
      database: config.database?.trim() || null,
      username: config.username?.trim() || null,
      passwordEncrypted: config.password
        ? encryptSecret(config.password)
        : savedPasswordFor(config, existing, 'save'),
      sslMode: config.sslMode ?? null,
      filePath: config.filePath?.trim() || null,
      readOnly: config.readOnly ?? true,
      createdAt: existing?.createdAt ?? time,
      updatedAt: time,
    });
    recordAudit({
      action: existing ? 'Database Connection Updated' : 'Database Connection Created',
      newValue: { id, name, engine: row.engine },
    });
    if (existing) endSessions(existing);
    log.info('Database connection saved', { id, engine: row.engine });
    return toView(row);
  },

  /** Refuses while a workflow, a dashboard, an app or a form uses the connection. */
  remove(id: string): { readonly id: string } {
    const row = rowOf(id);
    if (!row) return { id };
    const usages = connectorUsageService.usages('database', id);
    if (usages.length > 0) {
      throw new Error(connectorInUseMessage('database connection', row.name, usages));
    }
    getDb().delete(databaseConnections, { id });
    endSessions(row);
    recordAudit({ action: 'Database Connection Deleted', oldValue: { id, name: row.name } });
    return { id };
  },

  /** Never fails: what is wrong with the connection is the answer. */
  async test(input: TestedConnection, signal?: AbortSignal): Promise<DatabaseTest> {
    const startedAt = performance.now();
    const latencyMs = () => Math.round(performance.now() - startedAt);
    try {
      const version = await serverVersion(databaseSourceService.resolveFor(input), signal);
      return { ok: true, serverVersion: version, latencyMs: latencyMs() };
    } catch (error) {
      return { ok: false, error: messageOf(error), latencyMs: latencyMs() };
    }
  },

  /**
   * Runs one SELECT or WITH statement, whatever the connection allows otherwise. The reference is an
   * id, the id of the connection's connector, or a name that no other connection has.
   */
  async query(
    reference: string,
    sql: string,
    values: QueryValues = [],
    options?: QueryOptions,
  ): Promise<DatabaseQueryResult> {
    return runReadOnlyQuery(resolve(connectionRow(reference)), sql, values, options);
  },

  /** Reads or changes data. Only a connection whose `readOnly` is false takes changes. */
  async operate(
    request: DatabaseOperationRequest,
    signal?: AbortSignal,
  ): Promise<DatabaseOperationResult> {
    const row = connectionRow(
      request.connectionId,
      `${GONE} Re-select a data source on this step.`,
    );
    const result = await executeDatabaseOperation(
      resolve(row),
      request,
      row.readOnly !== false,
      signal,
    );
    const { operation, engine, table = null, affectedRows } = result;
    recordAudit({
      action: `Workflow Database ${operation.charAt(0).toUpperCase()}${operation.slice(1)}`,
      newValue: { connectionId: request.connectionId, engine, table, affectedRows },
    });
    return result;
  },

  /** The tables and views of a connection, with their columns. */
  async introspect(reference: string, signal?: AbortSignal): Promise<DatabaseTable[]> {
    return introspectTables(resolve(connectionRow(reference)), signal);
  },

  /** Where a saved connection leads, or one that is not saved yet. */
  resolveFor({ id, config }: TestedConnection): ResolvedDatabaseConnection {
    if (id) {
      const row = rowOf(id);
      if (!row) throw new Error(GONE);
      return resolve(row);
    }
    if (!config) throw new Error('No connection given to test.');
    assertComplete(config);
    const { engine, host, port, database, username, sslMode, filePath } = config;
    const saved = config.password
      ? null
      : savedPasswordFor(config, config.id ? rowOf(config.id) : null, 'test');
    return {
      engine,
      host: host?.trim(),
      port,
      database: database?.trim(),
      username: username?.trim(),
      sslMode,
      filePath: filePath?.trim(),
      password: config.password || (saved ? decryptSecret(saved) : undefined),
    };
  },
};

const rowOf = (id: string): Row | null => getDb().one(databaseConnections, { id });

/** The connection that a caller names, as `query` describes it. */
export function connectionRow(reference: string, gone = GONE): Row {
  const key = connectionIdFromConnector(reference) ?? reference;
  const named = getDb().list(databaseConnections, { where: { name: key }, limit: 2 });
  const row = rowOf(key) ?? (named.length === 1 ? named[0] : undefined);
  if (!row) throw new Error(gone);
  return row;
}

function assertComplete(config: DatabaseConnectionInput): void {
  const problems = validateDatabaseConnection(config);
  if (problems.length > 0) throw new Error(problems.join(' '));
}

/** The saved password, still encrypted. It goes only to the server and the user that it was saved for. */
function savedPasswordFor(
  config: DatabaseConnectionInput,
  saved: Row | null,
  purpose: 'save' | 'test',
): string | null {
  if (!saved?.passwordEncrypted) return null;
  const same = (['engine', 'host', 'port', 'username', 'filePath'] as const).every((field) =>
    sameText(String(saved[field] ?? ''), String(config[field] ?? '')),
  );
  if (same) return saved.passwordEncrypted;
  // A file has no password: what was saved for a server is of no use any more.
  if (config.engine === 'sqlite') return null;
  throw new Error(
    `The server or user changed, so the saved password is not sent to it. Enter the password for this server to ${purpose}.`,
  );
}

const sameText = (one: string, other: string): boolean =>
  one.trim().toLowerCase() === other.trim().toLowerCase();

export function resolve(row: Row): ResolvedDatabaseConnection {
  return {
    engine: row.engine,
    host: row.host ?? undefined,
    port: row.port ?? undefined,
    database: row.database ?? undefined,
    username: row.username ?? undefined,
    sslMode: row.sslMode ?? undefined,
    filePath: row.filePath ?? undefined,
    password: row.passwordEncrypted ? decryptSecret(row.passwordEncrypted) : undefined,
  };
}

function endSessions(row: Row): void {
  try {
    closeSessionsOf(resolve(row));
  } catch (error) {
    // Without a readable password nothing was ever opened.
    log.debug('The sessions of a former connection stay until they are idle', { error });
  }
}

function toView(row: Row): DatabaseConnection {
  const { passwordEncrypted, id, name, engine, createdAt, updatedAt } = row;
  return {
    id,
    name,
    engine,
    ...(row.host !== null && { host: row.host }),
    ...(row.port !== null && { port: row.port }),
    ...(row.database !== null && { database: row.database }),
    ...(row.username !== null && { username: row.username }),
    ...(row.sslMode !== null && { sslMode: row.sslMode }),
    ...(row.filePath !== null && { filePath: row.filePath }),
    ...(row.readOnly !== null && { readOnly: row.readOnly }),
    hasPassword: Boolean(passwordEncrypted),
    createdAt,
    updatedAt,
  };
}
