import type { ConnectorManifest } from '#shared/connectors/manifest/manifest-fields';
import type { ConnectorWebhookTemplate } from '#shared/records/connector-package';

import { safeParse } from '../../database/client';
import { settingsRepo } from '../../database/repos/settings-repo';

const PREFIX = 'connector.webhook-template.v1.';

/** Keeps what installed connectors know about the deliveries of their services. */
export const connectorWebhookTemplateService = {
  /** A version that knows nothing of deliveries takes back what an earlier one knew. */
  recordFromManifest({ id, name, version, webhookTrigger }: ConnectorManifest): void {
    if (!webhookTrigger) return connectorWebhookTemplateService.remove(id);
    const { id: webhookTriggerId, ...trigger } = webhookTrigger;
    const template: ConnectorWebhookTemplate = {
      connectorId: id,
      connectorName: name,
      version,
      webhookTriggerId,
      ...trigger,
    };
    settingsRepo.set(PREFIX + id, JSON.stringify(template));
  },

  remove: (connectorId: string): void => settingsRepo.remove(PREFIX + connectorId),

  list: (): ConnectorWebhookTemplate[] =>
    settingsRepo
      .startingWith(PREFIX)
      .flatMap((text) => safeParse<ConnectorWebhookTemplate | null>(text, null) ?? []),
};
