/*
 * Manages webhook triggers for the window. Records, tests and deliveries belong to the webhook
 * service, registering with the outside belongs to the publishing functions, and templates come
 * from the connector service.
 */
import * as channels from '#shared/channels/webhook';

import { connectorWebhookTemplateService } from '../../integrations/manifests/connector-webhook-template-service';
import { assertDeliveryActive, publicAccess } from '../../webhook/publishing/public-access';
import {
  diagnoseTrigger,
  disconnectTrigger,
  registerTrigger,
} from '../../webhook/publishing/registrations';
import { webhookService } from '../../webhook/webhook-service';
import { routesFor } from '../handle';

export const webhookRoutes = routesFor(channels, {
  info: () => publicAccess.info(),
  list: () => webhookService.list(),
  create: (input) => {
    // Stands before the create: when it throws, no trigger is stored.
    assertDeliveryActive();
    return webhookService.create(input);
  },
  update: ({ id, patch }) => webhookService.update(id, patch),
  remove: ({ id }) => {
    webhookService.remove(id);
    // The id is answered from the request, as the result of the removal is not used.
    return { id };
  },
  rotate: ({ id }) => webhookService.rotate(id),
  test: ({ id }) => webhookService.test(id),
  simulate: ({ id, payload, headers, raw }) =>
    webhookService.simulate(id, { body: payload, headers, raw }),
  // A registration asked for here always requests a fresh relay URL; the window can't choose
  // otherwise.
  register: ({ id, credentials }) => registerTrigger(id, credentials, { freshRelayUrl: true }),
  diagnose: ({ id, credentials }) => diagnoseTrigger(id, credentials),
  disconnect: ({ id }) => disconnectTrigger(id),
  health: () => webhookService.health(),
  // The input may be missing altogether, in which case both the trigger and the limit are
  // undefined.
  deliveries: (input) => webhookService.deliveries(input?.triggerId, input?.limit),
  retryDelivery: ({ deliveryId }) => webhookService.retryDelivery(deliveryId),
  clearDeliveries: (input) => {
    webhookService.clearDeliveries(input?.triggerId);
    return { ok: true };
  },
  configureSecurity: ({ id, ...settings }) => webhookService.configureSecurity(id, settings),
  connectorTemplates: () => connectorWebhookTemplateService.list(),
});
