import type { PublishedTrigger, WebhookTrigger } from '#shared/records/webhook';

import { webhookTriggerRepo } from '../../database/repos/webhook-trigger-repo';
import { standIn } from '../../standin';
import { webhookRelayClient } from '../relay/relay-client';
import { WEBHOOK_PORT } from '../webhook-server';

/** The trigger with the address at which services reach it now. */
export const withUrl = (trigger: WebhookTrigger): PublishedTrigger => ({
  ...trigger,
  url: `http://127.0.0.1:${WEBHOOK_PORT}/hooks/${trigger.secret}`,
  autoReconnect: webhookTriggerRepo.hasCredentials(trigger.id),
});

/** Fails with a sentence for the user while no service can reach this computer. */
export function assertDeliveryActive(): void {
  const { connected, publicBaseUrl, lastError } = webhookRelayClient.info();
  if (connected && publicBaseUrl && !lastError) return;
  throw new Error(
    'Activate Orvane Managed Relay or the temporary tunnel before creating a trigger.',
  );
}

export const { registerAgain, onBoot } = standIn('Public access', () => ({
  /** Tells the service of a trigger that it has a new address. */
  async registerAgain(_triggerId: string): Promise<void> {},
  async onBoot(): Promise<void> {},
}));
