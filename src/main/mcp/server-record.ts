import type { McpServerConfig, McpServerInput } from '#shared/records/mcp-server';

import { Id } from '../core/ids';
import { validateRemoteMcpUrl } from './remote/remote-endpoint';

const MAX_SCOPES = 100;
const MAX_TOOLS = 500;
const MAX_ENVIRONMENTS = 20;

const distinct = (values: readonly string[] = [], limit: number): string[] =>
  [...new Set(values)].slice(0, limit);

/** The record of a server as it is stored. Fails when nobody could connect to it. */
export function serverRecord(input: McpServerInput): McpServerConfig {
  const { transport = 'stdio' } = input;
  const command = input.command?.trim() ?? '';
  const isLocal = transport === 'stdio';
  if (isLocal && !command) {
    throw new Error('A command is required for a local stdio MCP server.');
  }
  return {
    id: input.id || Id.mcpServer(),
    name: input.name,
    enabled: input.enabled ?? false,
    transport,
    command: isLocal ? command : '',
    arguments: input.arguments ?? [],
    environmentVariables: input.environmentVariables ?? {},
    endpointUrl: isLocal ? null : validateRemoteMcpUrl(input.endpointUrl ?? '').href,
    oauthClientId: input.oauthClientId?.trim() || null,
    oauthScopes: distinct(input.oauthScopes, MAX_SCOPES),
    allowedTools: distinct(input.allowedTools, MAX_TOOLS),
    allowedEnvironments: distinct(input.allowedEnvironments, MAX_ENVIRONMENTS),
    durableTasksEnabled: input.durableTasksEnabled ?? false,
  };
}

/** Where the two differ in one of these, a live connection no longer fits. */
const CONNECTION_FIELDS = ['transport', 'endpointUrl', 'command'] as const;
/** Where they differ in one of these, the user signed in to something else. */
const SIGN_IN_FIELDS = ['endpointUrl', 'oauthClientId'] as const;

export const needsNewConnection = (before: McpServerConfig, after: McpServerConfig): boolean =>
  !after.enabled || CONNECTION_FIELDS.some((field) => before[field] !== after[field]);

export const needsNewSignIn = (before: McpServerConfig, after: McpServerConfig): boolean =>
  SIGN_IN_FIELDS.some((field) => before[field] !== after[field]);
