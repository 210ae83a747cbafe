import type { Tool } from '@modelcontextprotocol/sdk/types.js';

import { messageOf, NonRetryableError } from '#shared/errors';
import type { McpServerConfig } from '#shared/records/mcp-server';
import { isLongNumber, isRecord, recordOf } from '#shared/workflow/json-value';

import { recordAudit } from '../audit/audit';
import { createLogger } from '../core/logger';
import { ConnectionLostError } from './connection/connection-lost';
import { awaitConnection, renew, serverById } from './connection/connections';
import type { McpConnection } from './connection/open-connection';
import { runAsTask, shouldUseDurableTasks } from './requests/durable-tasks';
import { callMcpTool } from './requests/tool-request';

const log = createLogger('mcp');

/**
 * Calls a tool of a connected server, and gives what the server answers. When the connection turns
 * out to be dead, the call is made again on a new one, unless it may have done its work already.
 */
export async function executeTool(
  serverId: string,
  toolName: string,
  toolArguments: Readonly<Record<string, unknown>>,
  signal?: AbortSignal,
): Promise<unknown> {
  const connection = await awaitConnection(serverId, signal);
  if (!connection) throw new Error(`MCP server not connected: ${serverId}`);
  const tool = findTool(connection, toolName);
  if (!tool) throw new Error(`MCP tool not found on server ${serverId}: ${toolName}`);
  const server = serverById(serverId);
  if (!server) throw new Error(`MCP server config not found: ${serverId}`);
  assertMcpPolicy(server, toolName);
  recordAudit({
    action: 'MCP Tool Executed',
    source: 'mcp',
    newValue: { serverId, tool: toolName },
  });

  const call = {
    name: toolName,
    arguments: recordOf(withLongNumbers(toolArguments, tool.inputSchema)),
    signal,
  };
  try {
    return await (runsAsTask(server, connection, tool)
      ? runAsTask(connection.client, serverId, call)
      : callMcpTool(connection.client, call));
  } catch (error) {
    if (!(error instanceof ConnectionLostError)) throw error;
    if (error.fate === 'unknown' && !isRepeatable(tool)) {
      throw new NonRetryableError(
        `The connection to "${server.name}" was lost while "${toolName}" was running. It may have done its work: look there before you run it again.`,
        { cause: error },
      );
    }
    log.warn('MCP connection stale, reconnecting', { id: serverId, error: messageOf(error) });
  }
  const renewed = await renew(server, connection);
  if (!findTool(renewed, toolName)) {
    throw new Error(`MCP tool not found after reconnect on server ${serverId}: ${toolName}`);
  }
  return callMcpTool(renewed.client, { ...call, timeoutSuffix: ' after reconnect' });
}

const findTool = ({ tools }: McpConnection, name: string): Tool | undefined =>
  tools.find((tool) => tool.name === name);

/** The language's own types do not know it yet. What it gives is written as these very digits. */
const { rawJSON } = JSON as JSON & { rawJSON(digits: string): unknown };

/** Numbers whose digits were kept as texts, as the numbers that the tool asks for. */
function withLongNumbers(value: unknown, schema: unknown): unknown {
  const { type, properties, items } = recordOf(schema);
  if (Array.isArray(value)) return value.map((item) => withLongNumbers(item, items));
  if (isRecord(value)) {
    const schemas = recordOf(properties);
    return Object.fromEntries(
      Object.entries(value).map(([name, field]) => [name, withLongNumbers(field, schemas[name])]),
    );
  }
  const types = [type].flat();
  const isNumber =
    !types.includes('string') && ['integer', 'number'].some((t) => types.includes(t));
  return isNumber && isLongNumber(value) ? rawJSON(String(value)) : value;
}

/** Each tool says for itself whether it can, or must, run as a task. */
function runsAsTask(
  server: McpServerConfig,
  { capabilities }: McpConnection,
  { name, execution }: Tool,
): boolean {
  const { taskSupport = 'forbidden' } = execution ?? {};
  if (taskSupport === 'forbidden') return false;
  if (shouldUseDurableTasks(server, capabilities)) return true;
  if (taskSupport === 'optional') return false;
  throw new NonRetryableError(
    `Durable MCP tasks are disabled for this server. Turn them on in the settings of "${server.name}" to use "${name}".`,
  );
}

/** Whether calling the tool twice does no more than calling it once. */
const isRepeatable = ({ annotations }: Tool): boolean =>
  annotations?.readOnlyHint === true || annotations?.idempotentHint === true;

/** Fails when the user's settings of the server keep the tool from running here. */
export function assertMcpPolicy(
  { name, allowedTools, allowedEnvironments }: McpServerConfig,
  toolName: string,
): void {
  if (allowedTools.length > 0 && !allowedTools.includes(toolName)) {
    throw new NonRetryableError(`MCP policy denied tool "${toolName}" on server "${name}".`);
  }
  const environment = process.env['ORVANE_ENVIRONMENT']?.trim() || 'production';
  if (allowedEnvironments.length > 0 && !allowedEnvironments.includes(environment)) {
    throw new NonRetryableError(
      `MCP policy denied server "${name}" in environment "${environment}".`,
    );
  }
}
