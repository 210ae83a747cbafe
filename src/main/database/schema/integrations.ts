import type { ApiAuthType, ApiSourceType } from '#shared/records/integration';
import type { McpServerConfig } from '#shared/records/mcp-server';

import { flag, integer, storedTable, text } from '../table';

export const mcpServers = storedTable('mcp_servers', 'connectors', {
  id: text('PRIMARY KEY'),
  name: text('NOT NULL'),
  enabled: flag('NOT NULL DEFAULT 0'),
  transport: text("NOT NULL DEFAULT 'stdio'").of<McpServerConfig['transport']>(),
  /** Empty for a remote server. */
  command: text('NOT NULL'),
  arguments: text("NOT NULL DEFAULT '[]'"),
  environmentVariables: text("NOT NULL DEFAULT '{}'"),
  endpointUrl: text(),
  oauthClientId: text(),
  oauthScopes: text("NOT NULL DEFAULT '[]'"),
  allowedTools: text("NOT NULL DEFAULT '[]'"),
  allowedEnvironments: text("NOT NULL DEFAULT '[]'"),
  durableTasksEnabled: flag('NOT NULL DEFAULT 0'),
});

/** Long tool calls that run on a remote server. */
export const mcpDurableTasks = storedTable(
  'mcp_durable_tasks',
  'connectors',
  {
    id: text('PRIMARY KEY'),
    serverId: text('NOT NULL'),
    remoteTaskId: text('NOT NULL'),
    toolName: text('NOT NULL'),
    status: text('NOT NULL'),
    statusMessage: text(),
    pollIntervalMs: integer('NOT NULL DEFAULT 1000'),
    deadlineAt: text('NOT NULL'),
    resultJson: text(),
    errorMessage: text(),
    correlationJson: text("NOT NULL DEFAULT '{}'"),
    createdAt: text('NOT NULL'),
    updatedAt: text('NOT NULL'),
  },
  'UNIQUE (server_id, remote_task_id)',
).withIndexes({
  idx_mcp_tasks_status_updated: '(status, updated_at)',
  idx_mcp_tasks_server_remote: '(server_id, remote_task_id)',
});

/** What servers asked the user. */
export const mcpElicitations = storedTable('mcp_elicitations', 'connectors', {
  id: text('PRIMARY KEY'),
  serverId: text('NOT NULL'),
  serverName: text('NOT NULL'),
  remoteTaskId: text(),
  toolName: text(),
  status: text('NOT NULL').of<'pending' | 'accepted' | 'declined' | 'cancelled'>(),
  message: text('NOT NULL'),
  requestedSchemaJson: text('NOT NULL'),
  responseJson: text(),
  createdAt: text('NOT NULL'),
  resolvedAt: text(),
}).withIndexes({
  idx_mcp_elicitations_status_created: '(status, created_at)',
});

export const apiIntegrations = storedTable('api_integrations', 'connectors', {
  id: text('PRIMARY KEY'),
  name: text('NOT NULL'),
  category: text("NOT NULL DEFAULT 'General'"),
  description: text("NOT NULL DEFAULT ''"),
  baseUrl: text("NOT NULL DEFAULT ''"),
  enabled: flag('NOT NULL DEFAULT 1'),
  authType: text("NOT NULL DEFAULT 'none'").of<ApiAuthType>(),
  authHeader: text(),
  authQueryParam: text(),
  /** Encrypted. */
  authValue: text(),
  sourceType: text("NOT NULL DEFAULT 'manual'").of<ApiSourceType>(),
  sourceUri: text(),
  headersJson: text("NOT NULL DEFAULT '[]'"),
  endpointsJson: text("NOT NULL DEFAULT '[]'"),
  allowInsecureTls: flag(),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
}).withIndexes({
  idx_api_integrations_category: '(category)',
  idx_api_integrations_enabled: '(enabled)',
});

/** The user's own SQL databases. */
export const databaseConnections = storedTable('database_connections', 'connectors', {
  id: text('PRIMARY KEY'),
  name: text('NOT NULL'),
  engine: text('NOT NULL').of<'postgres' | 'mysql' | 'oracle' | 'mssql' | 'sqlite'>(),
  host: text(),
  port: integer(),
  database: text(),
  username: text(),
  passwordEncrypted: text(),
  sslMode: text().of<'disable' | 'require' | 'verify-full'>(),
  filePath: text(),
  readOnly: flag(),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
});
