import * as channels from '#shared/channels/webhook';

import { connectorWebhookTemplateService } from '../../integrations/manifests/connector-webhook-template-service';
import { assertDeliveryActive } from '../../webhook/publishing/publishing';
import { webhookService } from '../../webhook/webhook-service';
import { routesFor } from '../handle';

export const webhookRoutes = routesFor(channels, {
  list: () => webhookService.list(),
  create: (input) => {
    assertDeliveryActive();
    return webhookService.create(input);
  },
  update: ({ id, patch }) => webhookService.update(id, patch),
  remove: ({ id }) => {
    webhookService.remove(id);
    return { id };
  },
  rotate: ({ id }) => webhookService.rotate(id),
  test: ({ id }) => webhookService.test(id),
  simulate: ({ id, payload, headers, raw }) =>
    webhookService.simulate(id, { body: payload, headers, raw }),
  health: () => webhookService.health(),
  deliveries: (input) => webhookService.deliveries(input?.triggerId, input?.limit),
  retryDelivery: ({ deliveryId }) => webhookService.retryDelivery(deliveryId),
  clearDeliveries: (input) => {
    webhookService.clearDeliveries(input?.triggerId);
    return { ok: true };
  },
  configureSecurity: ({ id, ...settings }) => webhookService.configureSecurity(id, settings),
  connectorTemplates: () => connectorWebhookTemplateService.list(),
});
