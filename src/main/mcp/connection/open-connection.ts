import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import type { ServerCapabilities, Tool } from '@modelcontextprotocol/sdk/types.js';

import type {
  McpCapabilities,
  McpPrompt,
  McpResource,
  McpServerConfig,
} from '#shared/records/mcp-server';

import { createLogger } from '../../core/logger';
import { serveElicitations, withdrawElicitations } from '../requests/elicitation-requests';
import { ConnectionLostError } from './connection-lost';
import type { Link } from './link';
import { localProgram } from './local-program';
import { remoteServer } from './remote-server';

const log = createLogger('mcp');

/** A live connection, with what the server offered when it was made. */
export interface McpConnection {
  readonly client: Client;
  readonly tools: readonly Tool[];
  readonly resources: readonly Omit<McpResource, 'serverId' | 'serverName'>[];
  readonly prompts: readonly Omit<McpPrompt, 'serverId' | 'serverName'>[];
  readonly capabilities: McpCapabilities;
  /** Why it failed, in words that help the user. */
  readonly explain: Link['explain'];
  /** Returns when nothing of it is left. */
  readonly end: Link['end'];
}

/** A local server may first have to be downloaded. */
const FIRST_ANSWER_LIMIT_MS = 3 * 60_000;

const CLIENT = { name: 'orvane', version: '1.0.0' };
const CAPABILITIES = {
  elicitation: { form: {} },
  tasks: { list: {}, cancel: {}, requests: { elicitation: { create: {} } } },
};

/** Starts or calls a server, and learns what it offers. `onClose` tells that it is gone. */
export async function openConnection(
  server: McpServerConfig,
  signal: AbortSignal,
  onClose: () => void,
): Promise<McpConnection> {
  const [{ Client: McpClient }, { InMemoryTaskStore }] = await Promise.all([
    import('@modelcontextprotocol/sdk/client/index.js'),
    import('@modelcontextprotocol/sdk/experimental/tasks'),
  ]);
  const link = await (server.transport === 'stdio' ? localProgram : remoteServer)(server);
  signal.throwIfAborted();
  // Questions that servers ask as tasks are kept in there until they are answered.
  const taskStore = new InMemoryTaskStore();
  const client: Client = new McpClient(CLIENT, { capabilities: CAPABILITIES, taskStore });
  await serveElicitations(client, server);
  client.onclose = () => {
    taskStore.cleanup();
    withdrawElicitations(client);
    onClose();
  };
  client.onerror = (error) => {
    log.warn('MCP transport error', { id: server.id, error: error.message });
    if (error instanceof ConnectionLostError && error.fate === 'session-over') {
      // First the request that found out hears of it.
      setImmediate(() => void client.close());
    }
  };
  try {
    const options = { signal, timeout: FIRST_ANSWER_LIMIT_MS };
    await client.connect(link.transport, options);
    const offered = client.getServerCapabilities() ?? {};
    const { tools } = offered.tools ? await client.listTools({}, options) : { tools: [] };
    return {
      client,
      tools,
      ...(await discoverCatalogues(client, offered)),
      capabilities: {
        tasks: offered.tasks !== undefined,
        taskTools: offered.tasks?.requests?.tools?.call !== undefined,
        elicitation: true,
      },
      explain: link.explain,
      end: link.end,
    };
  } catch (error) {
    await link.end();
    signal.throwIfAborted();
    throw new Error(link.explain(error), { cause: error });
  }
}

/** A server that cannot list them still has its tools. */
async function discoverCatalogues(
  client: Client,
  offered: ServerCapabilities,
): Promise<Pick<McpConnection, 'resources' | 'prompts'>> {
  const unavailable = (what: string) => (error: unknown) => {
    log.warn(`MCP ${what} list unavailable`, { error });
    return undefined;
  };
  const resources = offered.resources
    ? await client.listResources().catch(unavailable('resource'))
    : undefined;
  const prompts = offered.prompts
    ? await client.listPrompts().catch(unavailable('prompt'))
    : undefined;
  return {
    resources: (resources?.resources ?? []).map(({ uri, name, description, mimeType }) => ({
      uri,
      name: name || uri,
      description,
      mimeType,
    })),
    prompts: (prompts?.prompts ?? []).map(({ name, description }) => ({ name, description })),
  };
}
