/*
 * Presents the connected MCP servers to the app as connectors, deriving each entry from the live
 * tool list at every call and passing runs on to the manager.
 */
import { permissionFromMcpAnnotations } from '#shared/connectors/tool-permission';

import type { ConnectorSourceService } from '../integrations/connector-source';
import { mcpManager } from './mcp-manager';

/** Every connected MCP server as a connector. */
export const mcpConnectors: ConnectorSourceService = {
  source: 'mcp',

  list() {
    // Groups start from tools, so a connected server that offers none yields no entry here.
    const servers = Map.groupBy(mcpManager.tools(), ({ serverId }) => serverId);
    return [...servers].map(([id, tools]) => ({
      id,
      name: tools[0]?.serverName ?? id,
      enabled: true,
      tools: tools.map(({ name, description = '', inputSchema = null, annotations }) => ({
        name,
        description,
        inputSchema,
        permission: permissionFromMcpAnnotations(annotations),
      })),
      status: { status: 'ready', statusLabel: 'Ready', statusDetail: '' },
    }));
  },

  run: (serverId, toolName, toolArguments, { signal } = {}) =>
    mcpManager.executeTool(serverId, toolName, toolArguments, signal),
};
