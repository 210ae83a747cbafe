import type {
  NotificationSettings,
  NotificationUpdate,
  SlackAccount,
  SmtpAccount,
} from '#shared/settings/notification-accounts';

import { encryptSecret } from '../core/crypto';
import { safeParse } from '../database/client';
import { KEYS, SECRET_KEYS } from '../database/repos/settings-keys';
import { settingsRepo } from '../database/repos/settings-repo';

/** The stored, still encrypted text under a secret key. */
export function getRawSecret(key: string): string | undefined {
  return settingsRepo.get(key) || undefined;
}

/**
 * The single accounts from before there were lists of providers. Saving a list ends them, but
 * notifications go through them until then.
 */
export function getSingleAccounts(): Pick<NotificationSettings, 'email' | 'slack'> {
  const email = safeParse<SmtpAccount | null>(settingsRepo.get(KEYS.email), null);
  const slack = safeParse<SlackAccount | null>(settingsRepo.get(KEYS.slack), null);
  return {
    email: email && { ...email, hasPassword: hasSecret(SECRET_KEYS.emailPassword) },
    slack: slack && {
      ...slack,
      hasWebhookUrl: hasSecret(SECRET_KEYS.slackWebhook),
      hasBotToken: hasSecret(SECRET_KEYS.slackBotToken),
    },
  };
}

const hasSecret = (key: string) => getRawSecret(key) !== undefined;

type Server = Pick<SmtpAccount, 'host'>;

/** A stored password goes only to the server that it was entered for. */
export function assertSameServer(stored: Server | null | undefined, next: Server): void {
  const [before, now] = [stored?.host ?? next.host, next.host].map((host) => host.trim());
  if (before?.toLowerCase() === now?.toLowerCase()) return;
  throw new Error(`The saved password belongs to ${before}. Enter the password for ${now}.`);
}

/** Null forgets an account. A secret that is left out stays as it is. */
export function updateSingleAccounts({ email, slack }: NotificationUpdate): void {
  if (email) {
    const { password, ...account } = email;
    if (!password && hasSecret(SECRET_KEYS.emailPassword)) {
      assertSameServer(safeParse<SmtpAccount | null>(settingsRepo.get(KEYS.email), null), account);
    }
    settingsRepo.set(KEYS.email, JSON.stringify(account));
    if (password) settingsRepo.set(SECRET_KEYS.emailPassword, encryptSecret(password));
  }
  if (slack) {
    const { webhookUrl, botToken, ...account } = slack;
    settingsRepo.set(KEYS.slack, JSON.stringify(account));
    if (webhookUrl) settingsRepo.set(SECRET_KEYS.slackWebhook, encryptSecret(webhookUrl));
    if (botToken) settingsRepo.set(SECRET_KEYS.slackBotToken, encryptSecret(botToken));
  }
  if (email === null) settingsRepo.set(KEYS.email, '');
  if (slack === null) settingsRepo.set(KEYS.slack, '');
}

/** The single SMTP account with its password, still encrypted; null when one of the two is missing. */
export function getEmailConfigForSending(): (SmtpAccount & { password: string }) | null {
  const account = safeParse<SmtpAccount | null>(settingsRepo.get(KEYS.email), null);
  const password = getRawSecret(SECRET_KEYS.emailPassword);
  return account && password ? { ...account, password } : null;
}
