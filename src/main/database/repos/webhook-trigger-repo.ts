import type { PayloadPaths, WebhookTrigger } from '#shared/records/webhook';

import { getDb, now, safeParse, toJson } from '../client';
import { webhookTriggers } from '../schema/triggers';
import type { RecordOf } from '../table';

type WebhookTriggerRow = RecordOf<typeof webhookTriggers>;

export type NewWebhookTrigger = Omit<
  WebhookTrigger,
  'payloadPaths' | 'lastTriggeredAt' | 'createdAt' | 'updatedAt'
> & {
  readonly payloadPaths?: PayloadPaths | null;
  /** The provider's credentials, already encrypted. */
  readonly credentialsEnc?: string | null;
};

export type WebhookTriggerPatch = Partial<Omit<WebhookTrigger, 'id' | 'createdAt' | 'updatedAt'>>;

/** Credentials stay out of the records: they are read and written by operations of their own. */
export const webhookTriggerRepo = {
  /** Newest first. */
  list: (): WebhookTrigger[] =>
    getDb()
      .list(webhookTriggers, { order: ['createdAt desc', 'rowid desc'] })
      .map(toTrigger),

  get: (id: string): WebhookTrigger | null => find({ id }),

  /** The trigger whose address ends in the token. */
  getBySecret: (secret: string): WebhookTrigger | null => find({ secret }),

  create({ payloadPaths, ...trigger }: NewWebhookTrigger): WebhookTrigger {
    const time = now();
    return toTrigger(
      getDb().insert(webhookTriggers, {
        ...trigger,
        payloadPaths: toJson(payloadPaths),
        lastTriggeredAt: null,
        createdAt: time,
        updatedAt: time,
      }),
    );
  },

  /** Writes what the patch holds and returns the trigger, or null when there is none. */
  update(id: string, { payloadPaths, ...patch }: WebhookTriggerPatch): WebhookTrigger | null {
    getDb().update(
      webhookTriggers,
      { id },
      { ...patch, payloadPaths: toJson(payloadPaths), updatedAt: now() },
    );
    return find({ id });
  },

  /** Notes that a delivery was accepted. */
  touch(id: string): void {
    getDb().update(webhookTriggers, { id }, { lastTriggeredAt: now() });
  },

  /** Still encrypted. */
  getCredentials: (id: string): string | null =>
    getDb().one(webhookTriggers, { id })?.credentialsEnc ?? null,

  hasCredentials: (id: string): boolean => Boolean(webhookTriggerRepo.getCredentials(id)),

  setCredentials(id: string, credentialsEnc: string | null): void {
    getDb().update(webhookTriggers, { id }, { credentialsEnc, updatedAt: now() });
  },

  remove: (id: string): void => void getDb().delete(webhookTriggers, { id }),
};

function find(where: { id: string } | { secret: string }): WebhookTrigger | null {
  const row = getDb().one(webhookTriggers, where);
  return row && toTrigger(row);
}

function toTrigger(row: WebhookTriggerRow): WebhookTrigger {
  const { credentialsEnc: _, payloadPaths, ...trigger } = row;
  return { ...trigger, payloadPaths: safeParse<PayloadPaths | null>(payloadPaths, null) };
}
