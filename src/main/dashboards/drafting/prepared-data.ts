import { messageOf } from '#shared/errors';
import type { DatabaseConnection, DatabaseTable } from '#shared/records/data-source';
import { startOf } from '#shared/text/start-of';

import { createLogger } from '../../core/logger';
import { createSqliteDatabase } from '../../data-sources/create-sqlite-database';
import { databaseSourceService as sources } from '../../data-sources/database-source-service';
import { applyDatabaseDesign } from '../../data-sources/design/apply-design';
import { proposeDatabaseDesign } from '../../data-sources/design/propose-design';
import type { DraftRequest, DraftWait } from '../../workflows/drafting/draft-request';

/** Where a new dashboard has its data from. */
export interface DataChoice {
  /** Orvane's own records, a database that is made for the dashboard, or a saved connection. */
  readonly mode: 'orvane' | 'new-database' | 'existing';
  readonly connectionId?: string;
}

/** The database that all widgets of a new dashboard read. */
export interface PreparedData {
  readonly connection: DatabaseConnection;
  readonly tables: readonly DatabaseTable[];
}

const MOST_WORDS = 5;
const LONGEST_NAME = 60;

const log = createLogger('dashboard-data-generation');

/** Nothing for Orvane's own records. A new database stays, whatever becomes of the dashboard. */
export async function prepareDashboardData(
  { mode, connectionId }: DataChoice,
  request: DraftRequest,
  { signal }: DraftWait,
): Promise<PreparedData | undefined> {
  if (mode === 'orvane') return undefined;
  if (mode === 'new-database') return createFilledDatabase(request, signal);
  const connection = connectionId ? sources.get(connectionId) : null;
  if (!connection) throw new Error('Choose the database connection the dashboard should read.');
  const tables = await sources.introspect(connection.id, signal);
  if (tables.length > 0) return { connection, tables };
  throw new Error(
    `"${connection.name}" has no tables yet. Design its tables first (Connectors → the database → Update with AI), or let the dashboard create its own database.`,
  );
}

async function createFilledDatabase(
  { prompt, ...agent }: DraftRequest,
  signal: AbortSignal | undefined,
): Promise<PreparedData> {
  const connection = createSqliteDatabase(freeName(`${titleFor(prompt)} data`));
  const { id } = connection;
  try {
    const wanted = `The data behind this dashboard, with realistic sample rows: ${prompt}`;
    const request = { prompt: wanted, connectionId: id, ...agent };
    const { design } = await proposeDatabaseDesign(request, signal);
    signal?.throwIfAborted();
    await applyDatabaseDesign(id, design);
  } catch (error) {
    removeConnection(id);
    signal?.throwIfAborted();
    throw new Error(`Could not build the dashboard's database: ${messageOf(error)}`, {
      cause: error,
    });
  }
  return { connection, tables: await sources.introspect(id, signal) };
}

function removeConnection(id: string): void {
  try {
    sources.remove(id);
  } catch (error) {
    log.warn('The connection to an unfinished database stays', { id, error });
  }
}

/** A short title made of what somebody asked for. */
export function titleFor(prompt: string): string {
  const words = prompt.replace(/[^\p{L}\p{N}\s&-]/gu, ' ').match(/\S+/g) ?? ['Dashboard'];
  const title = words.slice(0, MOST_WORDS).join(' ');
  return startOf(`${title.charAt(0).toUpperCase()}${title.slice(1)}`, LONGEST_NAME);
}

/** People ask for the same again, and each connection has a name of its own. */
function freeName(name: string): string {
  const taken = new Set(sources.list().map((connection) => connection.name.toLowerCase()));
  let free = name;
  for (let number = 2; taken.has(free.toLowerCase()); number++) free = `${name} ${number}`;
  return free;
}
