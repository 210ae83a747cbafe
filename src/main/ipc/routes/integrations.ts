/*
 * Relays requests about API integrations to apiIntegrationService. Saved, duplicated and imported
 * records pass through redactIntegration on their way out, while the list and single reads use the
 * service's own renderer variants. Removal first asks connectorUsageService whether the
 * integration is still in use.
 */
import * as channels from '#shared/channels/integrations';
import { connectorInUseMessage } from '#shared/connectors/connector-references';

import { apiIntegrationService } from '../../integrations/api-integration-service';
import { connectorUsageService } from '../../integrations/connector-usage-service';
import { redactIntegration } from '../../integrations/records/redact-integration';
import { routesFor } from '../handle';

export const integrationsRoutes = routesFor(channels, {
  list: () => apiIntegrationService.listForRenderer(),
  get: ({ id }) => apiIntegrationService.getForRenderer(id),
  upsert: (integration) => redactIntegration(apiIntegrationService.upsert(integration)),
  setCredential: (input) => apiIntegrationService.setCredential(input),
  duplicate: ({ id }) => redactIntegration(apiIntegrationService.duplicate(id)),
  remove({ id }) {
    // Usages are read before anything is deleted: a single one is enough to throw, and the
    // integration then stays in place.
    const usages = connectorUsageService.usages('api', id);
    if (usages.length > 0) {
      // The id stands in for the name when no record is found, so the message still names
      // something.
      const name = apiIntegrationService.get(id)?.name ?? id;
      throw new Error(connectorInUseMessage('connector', name, usages));
    }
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
