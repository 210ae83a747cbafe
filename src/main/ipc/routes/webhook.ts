import * as channels from '#shared/channels/webhook';

import { connectorWebhookTemplateService } from '../../integrations/manifests/connector-webhook-template-service';
import { routesFor } from '../handle';

export const webhookRoutes = routesFor(channels, {
  connectorTemplates: () => connectorWebhookTemplateService.list(),
});
