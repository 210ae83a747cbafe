/*
 * Brings webhooks and mailboxes into one row shape, so that the list can sort, search and show
 * them together. Each row joins the trigger's own facts with the label, icon and summary of its
 * source, and keeps the full record under `webhook` or `email`. The `kind` tells the two apart and
 * narrows the type.
 */
import type { EmailTrigger, EmailTriggerProvider } from '#shared/records/email-trigger';
import type { PublishedTrigger, WebhookTriggerHealth } from '#shared/records/webhook';
import { WEBHOOK_SERVICES } from '#shared/triggers/webhook-services';

import { type IconName, iconNamed } from '../../../../kit/icon/icons';

interface Source {
  readonly label: string;
  readonly icon: IconName;
  /** What starts a run, for somebody who has never set one up. */
  readonly summary: string;
}

const mail = (label: string): Source => ({
  label,
  icon: 'mail',
  summary: 'An email arrives. You choose below which ones count.',
});

/** The mailboxes that Orvane looks into. */
export const MAIL_SOURCES: Readonly<Record<EmailTriggerProvider, Source>> = {
  gmail: mail('Gmail'),
  outlook: mail('Outlook / Microsoft 365'),
  zoho: mail('Zoho Mail'),
  imap: mail('Custom IMAP'),
};

interface RowFacts extends Source {
  /** Unlike an id, no other row has it, of either kind. */
  readonly key: string;
  readonly id: string;
  readonly name: string;
  readonly enabled: boolean;
  readonly workflowId: string;
  /** Where a run comes from: the address that is called, or the mailbox. */
  readonly target: string;
  readonly lastTriggeredAt: string | null;
  readonly error: string | null;
}

export interface WebhookRow extends RowFacts {
  readonly kind: 'webhook';
  readonly webhook: PublishedTrigger;
  /**
   * Undefined when the health list has no entry for this trigger.
   */
  readonly health: WebhookTriggerHealth | undefined;
}
export interface MailboxRow extends RowFacts {
  readonly kind: 'email';
  readonly email: EmailTrigger;
}
export type TriggerRow = WebhookRow | MailboxRow;

/** All triggers: what ran last comes first, and what never ran last, by name. */
export function triggerRows(
  webhooks: readonly PublishedTrigger[],
  emails: readonly EmailTrigger[],
  health: readonly WebhookTriggerHealth[],
): readonly TriggerRow[] {
  const rows: TriggerRow[] = [
    ...webhooks.map((webhook) => ({
      ...factsOf(webhook),
      ...serviceOf(webhook),
      kind: 'webhook' as const,
      key: `webhook:${webhook.id}`,
      target: webhook.url || 'No public URL assigned yet',
      error: null,
      webhook,
      health: health.find(({ triggerId }) => triggerId === webhook.id),
    })),
    ...emails.map((email) => ({
      ...factsOf(email),
      ...MAIL_SOURCES[email.provider],
      kind: 'email' as const,
      key: `email:${email.id}`,
      target: email.username,
      error: email.lastError || null,
      email,
    })),
  ];
  return rows.toSorted(byLastRun);
}

/**
 * Takes just these three fields, so that the guide, the samples and the modes of the service do
 * not end up in every row.
 */
function serviceOf({ provider }: PublishedTrigger): Source {
  const { label, icon, summary } = WEBHOOK_SERVICES[provider];
  return { label, icon: iconNamed(icon), summary };
}

const factsOf = ({
  id,
  name,
  enabled,
  workflowId,
  lastTriggeredAt,
}: PublishedTrigger | EmailTrigger) => ({ id, name, enabled, workflowId, lastTriggeredAt });

/**
 * Dates are compared as text, which gives the order of time only if they share a sortable format
 * such as ISO 8601.
 */
function byLastRun(one: TriggerRow, other: TriggerRow): number {
  // A missing date becomes an empty text, which is smaller than any other and so sorts behind
  // every trigger that has run.
  const [a, b] = [one.lastTriggeredAt ?? '', other.lastTriggeredAt ?? ''];
  if (!a && !b) return one.name.localeCompare(other.name);
  // The later date comes first. Equal dates keep the order they were built in, webhooks before
  // mailboxes, because toSorted is stable.
  return a === b ? 0 : a > b ? -1 : 1;
}
