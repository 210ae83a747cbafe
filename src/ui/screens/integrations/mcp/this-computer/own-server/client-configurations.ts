/*
 * Turns the address and token of the application's own MCP server into text that the user pastes
 * into another AI tool. A caller names a client by its id, and clientConfiguration fills that
 * client's template from the server status, or from placeholders where the status has nothing yet.
 */
import type { OwnMcpServerStatus } from '#shared/records/own-mcp-server';

const json = (value: object) => JSON.stringify(value, null, 2);

/** The AI tools that know how to use the server, each with what the user copies into it. */
export const AI_CLIENTS = [
  {
    id: 'claude-code',
    label: 'Claude Code',
    configuration: (endpoint: string, authorization: string) =>
      `claude mcp add --transport http orvane ${endpoint} --header "Authorization: ${authorization}"`,
  },
  {
    id: 'cursor',
    label: 'Cursor',
    configuration: (url: string, Authorization: string) =>
      json({ mcpServers: { orvane: { url, headers: { Authorization } } } }),
  },
  {
    id: 'claude-desktop',
    label: 'Claude Desktop',
    configuration: (endpoint: string, authorization: string) => {
      const args = ['-y', 'mcp-remote', endpoint, '--header', `Authorization: ${authorization}`];
      return json({ mcpServers: { orvane: { command: 'npx', args } } });
    },
  },
] as const;

export type AiClientId = (typeof AI_CLIENTS)[number]['id'];

export function clientConfiguration(
  client: AiClientId,
  status: Pick<OwnMcpServerStatus, 'endpoint' | 'token'> | undefined,
): string {
  // Defaults replace only undefined. Without a status the Claude Code line therefore ends in
  // "Authorization: Bearer <token>", which still shows the shape.
  const { endpoint = 'http://127.0.0.1:42110/mcp', token } = status ?? {};
  // The fallback goes by position, so reordering the list changes which client it is.
  const { configuration } = AI_CLIENTS.find(({ id }) => id === client) ?? AI_CLIENTS[2];
  return configuration(endpoint, `Bearer ${token ?? '<token>'}`);
}
