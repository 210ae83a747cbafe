import { randomBytes } from 'node:crypto';

import { messageOf } from '#shared/errors';
import type { PublishedTrigger, ServiceAnswer, WebhookTrigger } from '#shared/records/webhook';

import { encryptSecret } from '../../core/crypto';
import { createLogger } from '../../core/logger';
import { createTurns } from '../../core/turns';
import { webhookTriggerRepo } from '../../database/repos/webhook-trigger-repo';
import { webhookRelayClient } from '../relay/relay-client';
import { signatureSettings } from '../signatures/signature-settings';
import { admittedChats } from '../telegram/admitted-chats';
import { tgApi } from '../telegram/telegram-api';
import { triggerCredentials, triggerToken, type TriggerCredentials } from '../trigger-credentials';
import { registerGithub } from './github-hook';
import { registerTelegramWebhook, telegramDiagnose } from './telegram-hook';
import { publishSettings } from './publish-settings';
import { publicTriggerUrl, publishMode, withUrl } from './trigger-urls';

const log = createLogger('webhook');

/** Registering and disconnecting one trigger take turns. */
const inTurn = createTurns();

const refusal = (message: string): ServiceAnswer => ({ ok: false, message });

interface Hook {
  readonly triggerId: string;
  readonly credentials: TriggerCredentials;
  readonly url: string;
  readonly secret: string;
}

/** The services that Orvane can tell of an address by itself. */
const REGISTRARS: Partial<
  Record<
    WebhookTrigger['provider'],
    { readonly secretBytes: number; readonly register: (hook: Hook) => Promise<ServiceAnswer> }
  >
> = {
  telegram: {
    secretBytes: 24,
    register: ({ credentials: { token = '' }, url, secret }) =>
      registerTelegramWebhook(token, url, secret),
  },
  github: {
    secretBytes: 32,
    async register({ triggerId, credentials: { token = '', repo = '' }, url, secret }) {
      const repository = repositoryIn(repo);
      // The hook moves along with the address: a second one would be left behind without any.
      const known = publishSettings.hookId(triggerId, repository);
      const answer = await registerGithub({ token, repo: repository, url, secret, hookId: known });
      if (answer.hookId) publishSettings.setHookId(triggerId, repository, answer.hookId);
      return answer;
    },
  },
};

/** What was entered as "owner/repo", which may be the address of the page. */
const repositoryIn = (entered: string): string =>
  entered
    .trim()
    .replace(/^(?:https?:\/\/)?(?:www\.)?github\.com\//i, '')
    .replace(/(?:\.git)?\/*$/, '');

/**
 * Tells the service of a trigger where to send its events, and keeps the credentials to do so again
 * whenever the address changes. It never fails: the answer says what went wrong.
 */
export const registerTrigger = (
  id: string,
  credentials: TriggerCredentials,
  { freshRelayUrl = false } = {},
): Promise<ServiceAnswer> =>
  inTurn(id, async () => {
    const attempt = (entered: TriggerCredentials, isFresh: boolean) =>
      register(id, entered, isFresh).catch((error: unknown) => refusal(messageOf(error)));
    const answer = await attempt(credentials, freshRelayUrl);
    const known = triggerCredentials(id);
    // What was connected before still calls the address that has just ended.
    if (!answer.ok && freshRelayUrl && known) await attempt(known, false);
    return answer;
  });

async function register(
  id: string,
  credentials: TriggerCredentials,
  freshRelayUrl: boolean,
): Promise<ServiceAnswer> {
  const trigger = webhookTriggerRepo.get(id);
  if (!trigger) return refusal('Trigger not found.');
  const url = await urlToRegister(trigger, freshRelayUrl);
  if (!url) {
    return refusal(
      'The managed relay has not assigned a URL to this trigger yet — click "Sync URLs" in Public access and try again.',
    );
  }
  if (/^http:\/\/(?:127\.0\.0\.1|localhost)/.test(url)) {
    return refusal(
      'Make the endpoint public first (Public access → connect the managed relay or start a tunnel). Providers cannot reach localhost.',
    );
  }
  const { provider } = trigger;
  const registrar = REGISTRARS[provider];
  if (!registrar) {
    return refusal(
      `Automatic registration isn't available for ${provider}. Follow the manual steps.`,
    );
  }
  const secret =
    credentials['signingSecret']?.trim() ||
    signatureSettings.secret(id, provider) ||
    randomBytes(registrar.secretBytes).toString('hex');
  const { ok, message } = await registrar.register({ triggerId: id, credentials, url, secret });
  if (!ok) return refusal(message);

  // Another bot is found by other people.
  const isOtherBot = triggerToken(id) !== credentials['token']?.trim();
  if (provider === 'telegram' && isOtherBot) admittedChats.forget(id);
  signatureSettings.configure(id, provider, { secret });
  const kept = { ...credentials, signingSecret: secret };
  webhookTriggerRepo.setCredentials(id, encryptSecret(JSON.stringify(kept)));
  return { ok, message };
}

async function urlToRegister(trigger: WebhookTrigger, isFresh: boolean): Promise<string | null> {
  if (publishMode() !== 'relay') return publicTriggerUrl(trigger);
  const assign = (rotateSecret: boolean) =>
    webhookRelayClient.registerTrigger(trigger, { rotateSecret }).catch((error: unknown) => {
      log.warn('Relay trigger registration failed', { id: trigger.id, error });
      return null;
    });
  const url = isFresh ? await assign(true) : publicTriggerUrl(trigger);
  return url || assign(false);
}

/** Tells the service of a trigger that it has a new address, if Orvane can. */
export async function registerAgain(id: string): Promise<void> {
  const credentials = triggerCredentials(id);
  if (!credentials) return;
  const { ok, message } = await registerTrigger(id, credentials);
  const provider = webhookTriggerRepo.get(id)?.provider;
  const result = { id, provider, ok, ...(!ok && { message }) };
  if (ok) log.info('Re-synced webhook registration', result);
  else log.warn('Re-synced webhook registration', result);
}

/** The same for all triggers, one after the other. */
export async function resyncRegistrations(): Promise<void> {
  for (const { id } of webhookTriggerRepo.list()) {
    await registerAgain(id).catch((error: unknown) =>
      log.warn('Webhook re-sync failed', { id, error }),
    );
  }
}

/** Has Telegram stop calling a trigger, as long as its credentials are known. Nobody waits for it. */
export function endRegistration(id: string): void {
  const token = webhookTriggerRepo.get(id)?.provider === 'telegram' && triggerToken(id);
  if (!token) return;
  const keepUpdates = { drop_pending_updates: false };
  tgApi(token, 'deleteWebhook', keepUpdates, { timeoutMs: 15_000 }).catch((error: unknown) =>
    log.warn('Telegram was not told that a trigger has ended', { id, error }),
  );
}

/** Forgets what was entered to connect a trigger. Null when there is no such trigger. */
export const disconnectTrigger = (id: string): Promise<PublishedTrigger | null> =>
  inTurn(id, async () => {
    endRegistration(id);
    webhookTriggerRepo.setCredentials(id, null);
    admittedChats.forget(id);
    const trigger = webhookTriggerRepo.get(id);
    return trigger && withUrl(trigger);
  });

/** Asks the service whether the events of a trigger arrive, with credentials that may be new. */
export async function diagnoseTrigger(
  id: string,
  { token = '' }: TriggerCredentials,
): Promise<ServiceAnswer> {
  const trigger = webhookTriggerRepo.get(id);
  if (!trigger) return refusal('Trigger not found.');
  if (trigger.provider !== 'telegram') {
    return refusal(`No automatic diagnostics for ${trigger.provider} yet.`);
  }
  const { ok, message, url } = await telegramDiagnose(token);
  if (!ok || !url) return { ok, message };
  const relay = await webhookRelayClient.validateTriggerUrl(url);
  if (relay.ok) return { ok, message };
  return refusal(
    `${message} However, Orvane relay rejected this URL: ${relay.message}. Click Connect bot to refresh the relay URL.`,
  );
}
