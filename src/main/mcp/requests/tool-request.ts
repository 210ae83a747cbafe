import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import type { CallToolResult, CreateTaskResult } from '@modelcontextprotocol/sdk/types.js';

import { ENGINE_DEFAULTS } from '#shared/engine-defaults';

import { ConnectionLostError } from '../connection/connection-lost';
import { isAsking } from './elicitation-requests';

export interface ToolCall {
  readonly name: string;
  readonly arguments: Readonly<Record<string, unknown>>;
  readonly signal?: AbortSignal | undefined;
  /** Follows the message when the server does not answer. */
  readonly timeoutSuffix?: string;
}

export const CANCELLED = 'MCP tool execution was cancelled.';

/** The limit of the protocol's own client must not come before ours. */
const NEVER_MS = 24 * 60 * 60_000;

/** Calls a tool and gives what the server answers, be it a result or an error of the tool. */
export async function callMcpTool(client: Client, call: ToolCall): Promise<CallToolResult> {
  const { CallToolResultSchema } = await import('@modelcontextprotocol/sdk/types.js');
  return send(client, call, (request, signal) =>
    client.request(request, CallToolResultSchema, { signal, timeout: NEVER_MS }),
  );
}

/** Has the server run a tool as a task, which goes on without this connection. */
export async function startMcpTask(
  client: Client,
  call: ToolCall,
  lifeMs: number,
): Promise<CreateTaskResult> {
  const { CreateTaskResultSchema } = await import('@modelcontextprotocol/sdk/types.js');
  return send(client, call, (request, signal) =>
    client.request(request, CreateTaskResultSchema, {
      signal,
      timeout: NEVER_MS,
      task: { ttl: lifeMs },
    }),
  );
}

interface ToolRequest {
  readonly method: 'tools/call';
  readonly params: { readonly name: string; readonly arguments: Record<string, unknown> };
}

/** The server hears of it when the call is cancelled or takes too long. */
async function send<Result>(
  client: Client,
  { name, arguments: given, signal, timeoutSuffix = '' }: ToolCall,
  request: (request: ToolRequest, signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  if (signal?.aborted) throw new Error(CANCELLED);
  const limit = new AbortController();
  let stopped: Error | undefined;
  const stop = (message: string) => {
    stopped ??= new Error(message);
    limit.abort(stopped);
  };
  const endInTime = () => {
    // The time in which the server waits for the user is not its own.
    if (isAsking(client)) timer = setTimeout(endInTime, ENGINE_DEFAULTS.mcpToolTimeoutMs);
    else stop(`MCP tool execution timed out${timeoutSuffix}`);
  };
  let timer = setTimeout(endInTime, ENGINE_DEFAULTS.mcpToolTimeoutMs);
  const cancel = () => stop(CANCELLED);
  signal?.addEventListener('abort', cancel, { once: true });
  try {
    const params = { name, arguments: { ...given } };
    return await request({ method: 'tools/call', params }, limit.signal);
  } catch (error) {
    if (stopped) throw stopped;
    if (client.transport || error instanceof ConnectionLostError) throw error;
    throw new ConnectionLostError('The connection to the server was lost.', 'unknown', {
      cause: error,
    });
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', cancel);
  }
}
