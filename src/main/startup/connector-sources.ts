import { databaseConnectors } from '../data-sources/database-connectors';
import type { ConnectorSourceService } from '../integrations/connector-source';
import { apiConnectors } from '../integrations/runtime/api-connectors';
import { workspaceConnectors } from '../integrations/tools/workspace-connectors';
import { mcpConnectors } from '../mcp/mcp-connectors';

/** Every kind of connector, in the order in which their tools are listed. */
export const CONNECTOR_SOURCES: readonly ConnectorSourceService[] = [
  workspaceConnectors,
  mcpConnectors,
  apiConnectors,
  databaseConnectors,
];
