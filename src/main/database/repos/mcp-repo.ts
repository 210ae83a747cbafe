import type { McpServerConfig } from '#shared/records/mcp-server';

import { encryptSecret } from '../../core/crypto';
import { getDb, getRawDb, safeParse } from '../client';
import { mcpServers } from '../schema/integrations';
import type { RecordOf } from '../table';
import { readToken } from './read-token';

type ServerRow = RecordOf<typeof mcpServers>;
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
        environmentVariables: variablesToStore(server),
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

function toServer(row: ServerRow): McpServerConfig {
  return {
    ...row,
    arguments: safeParse<string[]>(row.arguments, []),
    environmentVariables: readVariables(row) ?? {},
    oauthScopes: safeParse<string[]>(row.oauthScopes, []),
    allowedTools: safeParse<string[]>(row.allowedTools, []),
    allowedEnvironments: safeParse<string[]>(row.allowedEnvironments, []),
  };
}

/** Nothing when they cannot be read. Plain text is a JSON object, which no token looks like. */
function readVariables({ name, environmentVariables }: ServerRow): Variables | null {
  const isPlain = environmentVariables.startsWith('{');
  const json = isPlain
    ? environmentVariables
    : readToken(environmentVariables, `MCP server ${name}`);
  return json === null ? null : safeParse<Variables>(json, {});
}

/** Variables that cannot be read look like none, and stay: a backup may bring back their key. */
function variablesToStore({ id, environmentVariables }: McpServerConfig): string {
  const stored = getDb().one(mcpServers, { id });
  const isUnseen = stored && readVariables(stored) === null;
  return isUnseen && Object.keys(environmentVariables).length === 0
    ? stored.environmentVariables
    : encryptSecret(JSON.stringify(environmentVariables));
}
