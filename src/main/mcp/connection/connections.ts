import { setTimeout as delay } from 'node:timers/promises';

import { messageOf } from '#shared/errors';
import type { McpServerConfig } from '#shared/records/mcp-server';

import { recordAudit } from '../../audit/audit';
import { createLogger } from '../../core/logger';
import { mcpRepo } from '../../database/repos/mcp-repo';
import { abandonCallers, resumeServer, shouldUseDurableTasks } from '../requests/durable-tasks';
import { type McpConnection, openConnection } from './open-connection';

const log = createLogger('mcp');

/** Before each attempt to bring a lost connection back. */
const RECONNECT_DELAYS_MS = [2000, 5000, 15_000];

const LOOK_EVERY_MS = 100;

interface Opening {
  readonly server: McpServerConfig;
  readonly done: Promise<McpConnection>;
  readonly abort: AbortController;
}

/** What is known of a server until the application ends. */
interface Line {
  connection?: McpConnection | undefined;
  /** The start of the application will connect it. */
  isExpected?: boolean;
  /** Everybody who wants a connection waits for the same attempt. */
  opening?: Opening | undefined;
  /** The end of the last connection: two programs of one server would be in each other's way. */
  ending?: Promise<void> | undefined;
  retry?: NodeJS.Timeout | undefined;
  /** Automatic attempts since the connection was lost. */
  attempts: number;
  problem?: string | undefined;
}

const lines = new Map<string, Line>();

function lineOf(serverId: string): Line {
  const line = lines.get(serverId) ?? { attempts: 0 };
  lines.set(serverId, line);
  return line;
}

export const serverById = (serverId: string): McpServerConfig | undefined =>
  mcpRepo.list().find(({ id }) => id === serverId);

export const connectionTo = (serverId: string): McpConnection | undefined =>
  lines.get(serverId)?.connection;

export const liveConnections = (): [serverId: string, connection: McpConnection][] =>
  [...lines].flatMap(([id, { connection }]) => (connection ? [[id, connection]] : []));

/** Why the last attempt failed or the connection ended; null while all is well. */
export const connectionProblem = (serverId: string): string | null =>
  lines.get(serverId)?.problem ?? null;

/** Gives the connection that there is, or makes one. */
export function connect(server: McpServerConfig): Promise<McpConnection> {
  const line = lineOf(server.id);
  line.isExpected = false;
  if (line.connection) return Promise.resolve(line.connection);
  if (!line.opening) {
    const abort = new AbortController();
    line.opening = { server, abort, done: open(server, line, abort) };
  }
  return line.opening.done;
}

export function expectConnections(servers: readonly McpServerConfig[]): void {
  for (const { id } of servers) lineOf(id).isExpected = true;
}

/** Connects a server that is expected, unless somebody has ended that meanwhile. */
export async function connectExpected(server: McpServerConfig): Promise<void> {
  const { isExpected, opening } = lineOf(server.id);
  if (isExpected || opening) await connect(server);
}

/** The connection to a server, also when it is only just starting or coming back. */
export async function awaitConnection(
  serverId: string,
  signal?: AbortSignal,
): Promise<McpConnection | undefined> {
  const line = lines.get(serverId);
  const server = line?.isExpected ? serverById(serverId) : undefined;
  // Whoever needs it does not wait for those before it. A failure stands in the status.
  if (server) connect(server).catch(() => {});
  while (line && !line.connection && (line.opening || line.retry) && !signal?.aborted) {
    await delay(LOOK_EVERY_MS, undefined, { ref: false });
  }
  return line?.connection;
}

async function open(
  server: McpServerConfig,
  line: Line,
  { signal }: AbortController,
): Promise<McpConnection> {
  const { id } = server;
  let connection: McpConnection | undefined;
  let isGone = false;
  try {
    await line.ending;
    connection = await openConnection(server, signal, () => {
      isGone = true;
      if (connection && line.connection === connection) handleUnexpectedClose(id);
    });
    if (signal.aborted || isGone) await connection.end();
    signal.throwIfAborted();
    if (isGone) throw new Error('The server closed the connection at once.');
    Object.assign(line, { connection, attempts: 0, problem: undefined });
    log.info('MCP server connected', { id, tools: connection.tools.length });
    recordAudit({
      action: 'MCP Server Connected',
      newValue: { id, tools: connection.tools.length },
    });
    if (shouldUseDurableTasks(server, connection.capabilities)) {
      resumeServer(connection.client, id);
    }
    return connection;
  } catch (error) {
    if (!signal.aborted) line.problem = messageOf(error);
    throw error;
  } finally {
    if (line.opening?.abort.signal === signal) line.opening = undefined;
  }
}

function handleUnexpectedClose(id: string): void {
  const line = lineOf(id);
  const { connection } = line;
  if (!connection) return;
  line.connection = undefined;
  line.problem = connection.explain(new Error('The connection was lost.'));
  line.ending = connection.end().catch(() => {});
  log.warn('MCP server connection closed unexpectedly', { id });
  recordAudit({ action: 'MCP Server Disconnected', oldValue: { id } });
  scheduleReconnect(id);
}

function scheduleReconnect(id: string): void {
  const line = lineOf(id);
  if (line.retry) return;
  if (!serverById(id)?.enabled) {
    line.attempts = 0;
    abandonCallers(id);
    return;
  }
  const wait = RECONNECT_DELAYS_MS[line.attempts];
  if (wait === undefined) {
    log.error(
      'MCP server exceeded automatic reconnect attempts; leaving disconnected until manually retried',
      { id, attempts: line.attempts },
    );
    line.attempts = 0;
    abandonCallers(id);
    return;
  }
  const attempt = ++line.attempts;
  line.retry = setTimeout(() => {
    line.retry = undefined;
    const server = serverById(id);
    if (!server?.enabled || line.connection) return;
    connect(server).catch((error: unknown) => {
      log.warn('MCP automatic reconnect attempt failed', { id, attempt, error: messageOf(error) });
      // Somebody who ended the attempt wants no other.
      if (line.attempts > 0) scheduleReconnect(id);
    });
  }, wait).unref();
}

/** Ends the connection, or the attempt to make one. Returns when nothing of it is left. */
export async function disconnect(id: string): Promise<void> {
  const line = lines.get(id);
  if (!line) return;
  const { connection, opening } = line;
  clearTimeout(line.retry);
  Object.assign(line, {
    connection: undefined,
    isExpected: false,
    opening: undefined,
    retry: undefined,
    attempts: 0,
    problem: undefined,
  });
  opening?.abort.abort(new Error('The connection was cancelled.'));
  const before = line.ending;
  const ending = Promise.all([before, connection?.end(), opening?.done]).then(
    () => {},
    () => {},
  );
  line.ending = ending;
  await ending;
}

/** Connects anew. An attempt that is under way with the same settings is joined. */
export async function reconnect(server: McpServerConfig): Promise<McpConnection> {
  const { connection, opening } = lineOf(server.id);
  const isOutdated = opening && JSON.stringify(opening.server) !== JSON.stringify(server);
  if (connection || isOutdated) await disconnect(server.id);
  return connect(server);
}

/** A new connection in the place of one that failed, unless somebody has made one already. */
export async function renew(
  server: McpServerConfig,
  failed: McpConnection,
): Promise<McpConnection> {
  if (connectionTo(server.id) === failed) await disconnect(server.id);
  return connect(server);
}

export const disconnectAll = async (): Promise<void> => {
  await Promise.all([...lines.keys()].map(disconnect));
};
