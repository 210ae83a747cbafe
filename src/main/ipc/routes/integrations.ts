import * as channels from '#shared/channels/integrations';

import { apiIntegrationService } from '../../integrations/api-integration-service';
import { routesFor } from '../handle';

export const integrationsRoutes = routesFor(channels, {
  list: () => apiIntegrationService.listForRenderer(),
});
