import * as channels from '#shared/channels/integrations';

import { apiIntegrationService } from '../../integrations/api-integration-service';
import { redactIntegration } from '../../integrations/records/redact-integration';
import { routesFor } from '../handle';

export const integrationsRoutes = routesFor(channels, {
  list: () => apiIntegrationService.listForRenderer(),
  get: ({ id }) => apiIntegrationService.getForRenderer(id),
  upsert: (integration) => redactIntegration(apiIntegrationService.upsert(integration)),
  setCredential: (input) => apiIntegrationService.setCredential(input),
  duplicate: ({ id }) => redactIntegration(apiIntegrationService.duplicate(id)),
  remove({ id }) {
    apiIntegrationService.remove(id);
    return { id };
  },
  importSpec: async (document) =>
    redactIntegration(await apiIntegrationService.importSpec(document)),
  previewSpec: (document) => apiIntegrationService.previewSpec(document),
  discoverOAuth: ({ baseUrl }) => apiIntegrationService.discoverOAuthEndpoints(baseUrl),
  testSpecConnection: (document) => apiIntegrationService.testSpecConnection(document),
  testEndpoint: (test) => apiIntegrationService.testEndpoint(test),
});
