/*
 * Relays status, configuration and token renewal for the app's own MCP server to orvaneMcpServer.
 */
import * as channels from '#shared/channels/mcp-server';

import { orvaneMcpServer } from '../../mcp-server/orvane-mcp-server';
import { routesFor } from '../handle';

export const mcpServerRoutes = routesFor(channels, {
  serverStatus: () => orvaneMcpServer.status(),
  serverConfigure: (change) => orvaneMcpServer.configure(change),
  serverRegenerateToken: () => orvaneMcpServer.regenerateToken(),
});
