import type {
  EmailProvider,
  NotificationSettings,
  WebhookProvider,
} from '#shared/settings/notification-accounts';

/** A destination as it is being edited. Stored secrets never come back: an empty one stays as it is. */
export interface EmailDraft extends Omit<EmailProvider, 'port'> {
  /** As typed. */
  readonly port: string;
  readonly hasPassword: boolean;
  readonly password: string;
}

export interface WebhookDraft extends WebhookProvider {
  readonly hasUrl: boolean;
  readonly url: string;
}

export interface ChannelDrafts {
  readonly emails: readonly EmailDraft[];
  readonly webhooks: readonly WebhookDraft[];
}

export const NO_CHANNELS: ChannelDrafts = { emails: [], webhooks: [] };

const DEFAULT_PORT = 587;

export function draftsOf(settings: NotificationSettings): ChannelDrafts {
  return {
    emails: settings.emailProviders.map((provider) => ({
      ...provider,
      port: String(provider.port),
      password: '',
    })),
    webhooks: settings.webhookProviders.map((provider) => ({ ...provider, url: '' })),
  };
}

/** Lists are stored whole: a destination that is missing here is deleted, with its secret. */
export function updateOf({ emails, webhooks }: ChannelDrafts) {
  return {
    emailProviders: emails.map((email) => ({
      ...email,
      port: Number(email.port) || DEFAULT_PORT,
      password: email.password || undefined,
      hasPassword: undefined,
    })),
    webhookProviders: webhooks.map((webhook) => ({
      ...webhook,
      url: webhook.url || undefined,
      hasUrl: undefined,
    })),
  };
}

/**
 * What is to be stored: the edited destinations, and those that another window has added since
 * `known` was read.
 */
export function withAddedElsewhere(
  edited: ChannelDrafts,
  known: ChannelDrafts,
  stored: ChannelDrafts,
): ChannelDrafts {
  return {
    emails: [...edited.emails, ...addedTo(known.emails, stored.emails)],
    webhooks: [...edited.webhooks, ...addedTo(known.webhooks, stored.webhooks)],
  };
}

function addedTo<Item extends { readonly id: string }>(
  known: readonly Item[],
  stored: readonly Item[],
): readonly Item[] {
  const ids = new Set(known.map(({ id }) => id));
  return stored.filter(({ id }) => !ids.has(id));
}

const newId = (kind: 'email' | 'webhook') =>
  `${kind}-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 8)}`;

export const newEmail = (): EmailDraft => ({
  id: newId('email'),
  name: 'SMTP Provider',
  enabled: true,
  host: '',
  port: String(DEFAULT_PORT),
  username: '',
  hasPassword: false,
  password: '',
  secure: false,
  from: '',
  to: '',
});

export const newWebhook = (): WebhookDraft => ({
  id: newId('webhook'),
  name: 'Slack Webhook',
  type: 'slack',
  enabled: true,
  hasUrl: false,
  url: '',
  defaultChannel: '',
});
