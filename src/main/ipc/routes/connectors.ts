import * as channels from '#shared/channels/connectors';

import { connectorUsageService } from '../../integrations/connector-usage-service';
import { routesFor } from '../handle';

export const connectorsRoutes = routesFor(channels, {
  usage: ({ kind, id }) => connectorUsageService.usages(kind, id),
  usages: ({ kind }) => connectorUsageService.usagesByConnector(kind),
});
