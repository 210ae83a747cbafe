import type { McpServerConfig } from '#shared/records/mcp-server';

import { decryptSecret, encryptSecret } from '../../core/crypto';
import { createLogger } from '../../core/logger';
import { getDb, getRawDb, safeParse } from '../client';
import { mcpServers } from '../schema/integrations';
import type { RecordOf } from '../table';

const log = createLogger('mcp');

type Variables = McpServerConfig['environmentVariables'];

/** The MCP servers that the user set up. Their variables often hold keys, so they are encrypted. */
export const mcpRepo = {
  upsert: (server: McpServerConfig): void =>
    leavingNoTrace(() =>
      getDb().upsert(mcpServers, {
        id: server.id,
        name: server.name,
        enabled: server.enabled,
        transport: server.transport,
        command: server.command,
        arguments: JSON.stringify(server.arguments),
        environmentVariables: encryptSecret(JSON.stringify(server.environmentVariables)),
        endpointUrl: server.endpointUrl,
        oauthClientId: server.oauthClientId,
        oauthScopes: JSON.stringify(server.oauthScopes),
        allowedTools: JSON.stringify(server.allowedTools),
        allowedEnvironments: JSON.stringify(server.allowedEnvironments),
        durableTasksEnabled: server.durableTasksEnabled,
      }),
    ),

  list: (): McpServerConfig[] => getDb().list(mcpServers).map(toServer),

  remove: (id: string): void => leavingNoTrace(() => getDb().delete(mcpServers, { id })),
};

/** Also wipes the old row from the file: earlier versions stored variables as plain text. */
function leavingNoTrace(write: () => unknown): void {
  const connection = getRawDb();
  const [before] = connection.pragma('secure_delete');
  connection.pragma('secure_delete = ON');
  try {
    write();
  } finally {
    connection.pragma(`secure_delete = ${before?.['secure_delete']}`);
  }
}

function toServer(row: RecordOf<typeof mcpServers>): McpServerConfig {
  return {
    ...row,
    arguments: safeParse<string[]>(row.arguments, []),
    environmentVariables: readVariables(row),
    oauthScopes: safeParse<string[]>(row.oauthScopes, []),
    allowedTools: safeParse<string[]>(row.allowedTools, []),
    allowedEnvironments: safeParse<string[]>(row.allowedEnvironments, []),
  };
}

/** Plain text is a JSON object, which no token looks like. */
function readVariables({ name, environmentVariables }: RecordOf<typeof mcpServers>): Variables {
  try {
    const isPlain = environmentVariables.startsWith('{');
    const json = isPlain ? environmentVariables : decryptSecret(environmentVariables);
    return safeParse<Variables>(json, {});
  } catch (error) {
    log.warn('The variables of an MCP server cannot be read', { name, error });
    return {};
  }
}
