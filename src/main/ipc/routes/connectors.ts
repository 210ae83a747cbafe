/*
 * Lists connectors and their tools, and reports where connectors are used, either for one
 * connector or for a whole kind.
 */
import * as channels from '#shared/channels/connectors';

import { connectorUsageService } from '../../integrations/connector-usage-service';
import { connectorToolService } from '../../integrations/tools/connector-tool-service';
import { routesFor } from '../handle';

export const connectorsRoutes = routesFor(channels, {
  list: () => connectorToolService.listConnectors(),
  // Input is optional; without it the tool service receives no connector id.
  tools: (input) => connectorToolService.listTools(input?.connectorId),
  usage: ({ kind, id }) => connectorUsageService.usages(kind, id),
  usages: ({ kind }) => connectorUsageService.usagesByConnector(kind),
});
