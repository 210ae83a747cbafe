import { Service, computed, inject } from '@angular/core';

import { IPC } from '#shared/channels';
import type { EmailTrigger } from '#shared/records/email-trigger';
import type {
  PublishedTrigger,
  WebhookDelivery,
  WebhookTriggerHealth,
} from '#shared/records/webhook';

import { IpcClient } from '../../../services/ipc-client';
import { LoadedValue } from '../../../services/loaded-value';

interface TriggerRecords {
  readonly webhooks: readonly PublishedTrigger[];
  readonly emails: readonly EmailTrigger[];
  readonly health: readonly WebhookTriggerHealth[];
  /** Newest first. */
  readonly deliveries: readonly WebhookDelivery[];
}

/** How many deliveries the window knows. */
const LATEST = 100;

/** What starts tasks from outside, and what came of it. All of it is read together. */
@Service()
export class TriggerStore {
  private readonly ipc = inject(IpcClient);
  private readonly records = new LoadedValue<TriggerRecords>({
    webhooks: [],
    emails: [],
    health: [],
    deliveries: [],
  });

  readonly webhooks = computed(() => this.records.value().webhooks);
  readonly emails = computed(() => this.records.value().emails);
  readonly health = computed(() => this.records.value().health);
  readonly deliveries = computed(() => this.records.value().deliveries);

  /** Fails when the triggers can't be read. They are worth showing without their deliveries. */
  async load(): Promise<void> {
    await this.records.load(async () => {
      const [webhooks, emails, health, deliveries] = await Promise.all([
        this.ipc.invoke(IPC.webhook.list),
        this.ipc.invoke(IPC.emailTrigger.list),
        this.ipc.invoke(IPC.webhook.health).catch(() => []),
        this.ipc.invoke(IPC.webhook.deliveries, { limit: LATEST }).catch(() => []),
      ]);
      return { webhooks, emails, health, deliveries };
    });
  }
}
