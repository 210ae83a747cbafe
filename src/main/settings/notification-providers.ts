import type {
  EmailProvider,
  NotificationSettings,
  NotificationUpdate,
  WebhookProvider,
} from '#shared/settings/notification-accounts';

import { encryptSecret } from '../core/crypto';
import { safeParse } from '../database/client';
import { KEYS } from '../database/repos/settings-keys';
import { settingsRepo } from '../database/repos/settings-repo';
import { assertSameServer, getRawSecret, getSingleAccounts } from './notification-accounts';

interface Entry {
  readonly id: string;
  readonly enabled: boolean;
}

/** A list of providers. Each has one secret, which lies under a key of its own. */
interface ProviderList<Provider extends Entry> {
  readonly key: string;
  readonly secretKey: (id: string) => string;
  /** The single account that stands in for the list until one is saved. */
  readonly single: {
    /**
     * A saved provider with this id counts as the successor of the single account and may use its
     * secret.
     */
    readonly id: string;
    readonly provider: () => Provider | null;
    readonly secretKey: string;
    /**
     * Settings that are emptied whenever the list is saved.
     */
    readonly keys: readonly string[];
  };
}

const emailList: ProviderList<EmailProvider> = {
  key: KEYS.emailProviders,
  secretKey: (id) => `secret.notifications.email.${id}.password`,
  single: {
    id: 'default-email',
    provider() {
      const { email } = getSingleAccounts();
      if (!email) return null;
      const identity = { id: 'default-email', name: 'Default SMTP', enabled: true };
      // Fields of the stored account win over the identity before them. Without a sender address
      // the username becomes the recipient: from "" and username "ada" give "ada".
      return { ...identity, ...email, to: email.from || email.username };
    },
    secretKey: KEYS.emailPassword,
    keys: [KEYS.email, KEYS.emailPassword],
  },
};

const webhookList: ProviderList<WebhookProvider> = {
  key: KEYS.webhookProviders,
  secretKey: (id) => `secret.notifications.webhook.${id}.url`,
  single: {
    id: 'default-slack',
    provider() {
      const { slack } = getSingleAccounts();
      if (!slack) return null;
      const { enabled, defaultChannel } = slack;
      // Takes over named fields only, so the flags about the old secrets stay out of the provider.
      return { id: 'default-slack', name: 'Default Slack', type: 'slack', enabled, defaultChannel };
    },
    secretKey: KEYS.slackWebhook,
    keys: [KEYS.slack, KEYS.slackWebhook, KEYS.slackBotToken],
  },
};

/**
 * The lists for display. Secrets appear only as flags, worked out anew on each call, so a flag
 * that was stored along with a provider does not count.
 */
export function getProviderLists(): Pick<
  NotificationSettings,
  'emailProviders' | 'webhookProviders'
> {
  return {
    emailProviders: read(emailList).map((provider) => ({
      ...provider,
      hasPassword: secretOf(emailList, provider.id) !== undefined,
    })),
    webhookProviders: read(webhookList).map((provider) => ({
      ...provider,
      hasUrl: secretOf(webhookList, provider.id) !== undefined,
    })),
  };
}

export function updateProviderLists(update: NotificationUpdate): void {
  if (update.emailProviders) {
    // The servers as they were before the change, with the single account among them if no list
    // was saved yet.
    const stored = new Map(read(emailList).map((provider) => [provider.id, provider]));
    for (const provider of update.emailProviders) {
      const keepsPassword = !provider.password && secretOf(emailList, provider.id);
      // Runs for the whole list before anything is saved, so one refusal leaves the stored list
      // and its passwords as they were.
      if (keepsPassword) assertSameServer(stored.get(provider.id), provider);
    }
    // Takes the password out of the provider, which is stored as readable JSON.
    const entries = update.emailProviders.map(({ password, ...provider }) => ({
      provider,
      secret: password,
    }));
    save(emailList, entries);
  }
  if (update.webhookProviders) {
    // There is no server to compare here, since the address is itself the secret.
    const entries = update.webhookProviders.map(({ url, ...provider }) => ({
      provider,
      secret: url,
    }));
    save(webhookList, entries);
  }
}

/** The enabled providers that have a secret, which comes still encrypted. No ids stand for all. */
export function getNotificationEmailProvidersForSending(
  ids?: readonly string[],
): (EmailProvider & { password: string })[] {
  return ready(emailList, ids).map(({ provider, secret }) => ({ ...provider, password: secret }));
}

export function getNotificationWebhookProvidersForSending(
  ids?: readonly string[],
): (WebhookProvider & { url: string })[] {
  return ready(webhookList, ids).map(({ provider, secret }) => ({ ...provider, url: secret }));
}

/** Erases the passwords of mail accounts that have another server after a change. */
export function keepPasswordsFromOtherServers(change: () => void): void {
  const { single, secretKey } = emailList;
  /** By the keys of the passwords that go there. */
  const servers = () => {
    // The single account's key is listed even when a saved list exists. If the list has the
    // successor as well, its later entry for the same key wins.
    const account = single.provider();
    return new Map([
      ...(account ? [[single.secretKey, account.host] as const] : []),
      ...read(emailList).flatMap(({ id, host }) =>
        [secretKey(id), ...(id === single.id ? [single.secretKey] : [])].map(
          (key) => [key, host] as const,
        ),
      ),
    ]);
  };
  // Has to be taken before the change, which may overwrite the old hosts. If the change throws,
  // nothing is erased.
  const before = servers();
  change();
  for (const [key, host] of servers()) {
    // Compares as assertSameServer does, without regard to case or outer spaces. A key that had no
    // server before counts as different, so a password found under it is erased.
    const isSame = before.get(key)?.trim().toLowerCase() === host.trim().toLowerCase();
    if (!isSame && getRawSecret(key)) settingsRepo.set(key, '');
  }
}

/**
 * Only a list that was never stored falls back to the single account. A saved "[]" stays empty and
 * does not bring the account back; JSON that is not an array counts as empty too.
 */
function read<Provider extends Entry>({ key, single }: ProviderList<Provider>): Provider[] {
  const stored = settingsRepo.get(key);
  if (stored === undefined) {
    const provider = single.provider();
    return provider ? [provider] : [];
  }
  const list = safeParse<Provider[]>(stored, []);
  return Array.isArray(list) ? list : [];
}

/** The encrypted secret of a provider. That of the single account serves its successor. */
function secretOf<Provider extends Entry>(
  { secretKey, single }: ProviderList<Provider>,
  id: string,
): string | undefined {
  // The provider's own secret comes first. An erased one is an empty text, which getRawSecret
  // gives as undefined, so the fallback applies to it as well.
  return (
    getRawSecret(secretKey(id)) ?? (id === single.id ? getRawSecret(single.secretKey) : undefined)
  );
}

function ready<Provider extends Entry>(list: ProviderList<Provider>, ids: readonly string[] = []) {
  return read(list)
    .filter(({ id, enabled }) => enabled && (ids.length === 0 || ids.includes(id)))
    .flatMap((provider) => {
      // A provider without a secret is dropped here, even if it is enabled and was asked for.
      const secret = secretOf(list, provider.id);
      return secret ? [{ provider, secret }] : [];
    });
}

/**
 * Replaces a list. A provider without a new secret keeps its own; the secrets of providers that are
 * gone are erased, and so is the single account.
 */
function save<Provider extends Entry>(
  list: ProviderList<Provider>,
  entries: readonly { provider: Provider; secret: string | undefined }[],
): void {
  const gone = new Set(read(list).map(({ id }) => id));
  settingsRepo.set(list.key, JSON.stringify(entries.map(({ provider }) => provider)));
  for (const { provider, secret } of entries) {
    gone.delete(provider.id);
    // A kept secret is already encrypted and is copied as it is. For the successor it comes from
    // the single account's key, so this has to happen before the keys below are emptied.
    const token = secret ? encryptSecret(secret) : secretOf(list, provider.id);
    if (token) settingsRepo.set(list.secretKey(provider.id), token);
  }
  for (const key of [...[...gone].map(list.secretKey), ...list.single.keys]) {
    settingsRepo.set(key, '');
  }
}
