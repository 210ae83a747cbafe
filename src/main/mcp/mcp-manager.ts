import { setTimeout as delay } from 'node:timers/promises';

import { resolveInstalledConnectorId } from '#shared/connectors/connector-reference';
import { messageOf } from '#shared/errors';
import type {
  McpCapabilities,
  McpDurableTask,
  McpPrompt,
  McpResource,
  McpServerConfig,
  McpServerInput,
  McpServerStatus,
  McpServerTool,
} from '#shared/records/mcp-server';

import { recordAudit } from '../audit/audit';
import { createLogger } from '../core/logger';
import { mcpRepo } from '../database/repos/mcp-repo';
import {
  awaitConnection,
  connectExpected,
  connectionProblem,
  connectionTo,
  disconnect,
  disconnectAll,
  expectConnections,
  liveConnections,
  reconnect,
  serverById,
} from './connection/connections';
import type { McpConnection } from './connection/open-connection';
import { executeTool } from './execute-tool';
import { mcpOAuthService, type StartedMcpSignIn } from './remote/mcp-oauth-service';
import { findDurableTask } from './requests/durable-task-records';
import { abandonCallers, cancelTask } from './requests/durable-tasks';
import { withdrawElicitations, withdrawLeftElicitations } from './requests/elicitation-requests';
import { needsNewConnection, needsNewSignIn, serverRecord } from './server-record';

const log = createLogger('mcp');

/** A server that is slow to start holds up the others no longer than this. */
const START_PATIENCE_MS = 10_000;

const NO_CAPABILITIES: McpCapabilities = { tasks: false, taskTools: false, elicitation: false };

let starting: Promise<void> = Promise.resolve();

/** The MCP servers of the user, and the connections to them. */
export const mcpManager = {
  list: (): McpServerConfig[] => mcpRepo.list(),

  /** Saving connects nothing. A connection that no longer fits the record ends. */
  upsert(input: McpServerInput): McpServerConfig {
    const server = serverRecord(input);
    const { id, name } = server;
    const before = serverById(id);
    mcpRepo.upsert(server);
    const isOtherSignIn = before !== undefined && needsNewSignIn(before, server);
    if (isOtherSignIn) mcpOAuthService.clear(id);
    // Without a connection, this forgets why there is none: that may be mended now.
    const isOutdated = isOtherSignIn && !connectionTo(id);
    if (isOutdated || (before && needsNewConnection(before, server))) {
      void mcpManager.disconnectServer(id);
    }
    recordAudit({ action: 'MCP Server Configured', newValue: { id, name } });
    return server;
  },

  remove(id: string): void {
    void mcpManager.disconnectServer(id);
    mcpRepo.remove(id);
    mcpOAuthService.clear(id);
    recordAudit({ action: 'MCP Server Removed', oldValue: { id } });
  },

  /** At the start, one after another. A server that fails waits for the user. */
  async connectEnabled(): Promise<void> {
    const connecting = connectAll();
    starting = connecting.catch(() => {});
    await connecting;
  },

  /** For those who need to know all tools, and not that of one server. */
  async untilStarted(): Promise<void> {
    await Promise.race([starting, delay(START_PATIENCE_MS, undefined, { ref: false })]);
  },

  /** Waits for a server that is starting or coming back. The reference is its id, or its name. */
  async untilConnected(reference: string, signal?: AbortSignal): Promise<void> {
    const id = resolveInstalledConnectorId(reference, mcpRepo.list());
    if (id) await awaitConnection(id, signal);
  },

  /** Connects anew, also when the server is not enabled. */
  async reconnect(id: string): Promise<void> {
    await reconnect(requireServer(id));
  },

  async disconnectServer(id: string): Promise<void> {
    abandonCallers(id);
    await disconnect(id);
  },

  /** The servers stay as they are, and can be connected again. */
  async disconnectAll(): Promise<void> {
    mcpOAuthService.shutdown(mcpRepo.list().map(({ id }) => id));
    withdrawElicitations();
    for (const [id] of liveConnections()) abandonCallers(id);
    await disconnectAll();
  },

  /** Whether the user has to sign in, for the first time or for more, before it can be connected. */
  needsSignIn(id: string): boolean {
    const { authorization, missingScopes } = mcpOAuthService.status(requireServer(id));
    if (authorization === 'not-required') return false;
    return authorization !== 'connected' || missingScopes.length > 0;
  },

  beginAuthorization: async (id: string): Promise<StartedMcpSignIn> =>
    mcpOAuthService.begin(requireServer(id)),

  async revokeAuthorization(id: string): Promise<void> {
    const server = requireServer(id);
    await mcpManager.disconnectServer(id);
    await mcpOAuthService.revoke(server);
  },

  async cancelDurableTask(id: string): Promise<McpDurableTask> {
    const connection = connectionTo(findDurableTask(id).serverId);
    if (!connection) throw new Error('Reconnect the MCP server before cancelling its remote task.');
    return cancelTask(connection.client, id);
  },

  connectedCount: (): number => liveConnections().length,

  statuses: (): McpServerStatus[] =>
    mcpRepo.list().map((server) => {
      const { id: serverId, transport } = server;
      const connection = connectionTo(serverId);
      const signIn = mcpOAuthService.status(server);
      return {
        ...signIn,
        serverId,
        connected: connection !== undefined,
        transport,
        error: signIn.error ?? connectionProblem(serverId),
        capabilities: connection?.capabilities ?? NO_CAPABILITIES,
      };
    }),

  /** The tools of every connected server, as it described them when it was connected. */
  tools: (): McpServerTool[] =>
    offeredBy(({ tools }) =>
      tools.map(({ name, description, inputSchema, annotations }) => ({
        name,
        description,
        inputSchema,
        annotations,
      })),
    ),

  resources: (): McpResource[] => offeredBy(({ resources }) => resources),
  prompts: (): McpPrompt[] => offeredBy(({ prompts }) => prompts),

  executeTool,
};

async function connectAll(): Promise<void> {
  withdrawLeftElicitations();
  const servers = mcpRepo.list().filter(({ enabled }) => enabled);
  expectConnections(servers);
  for (const server of servers) {
    const connected = connectExpected(server).catch((error: unknown) =>
      log.error('MCP connection failed', { id: server.id, error: messageOf(error) }),
    );
    await Promise.race([connected, delay(START_PATIENCE_MS, undefined, { ref: false })]);
  }
}

function offeredBy<Offer extends object>(offers: (connection: McpConnection) => readonly Offer[]) {
  const names = new Map(mcpRepo.list().map(({ id, name }) => [id, name]));
  return liveConnections().flatMap(([serverId, connection]) =>
    offers(connection).map((offer) => ({
      serverId,
      serverName: names.get(serverId) ?? serverId,
      ...offer,
    })),
  );
}

function requireServer(id: string): McpServerConfig {
  const server = serverById(id);
  if (server) return server;
  throw new Error('MCP server not found.');
}
