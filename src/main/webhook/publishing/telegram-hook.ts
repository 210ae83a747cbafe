import type { ServiceAnswer } from '#shared/records/webhook';
import { isRecord, plainText } from '#shared/workflow/json-value';

import { telegramGetMe, tgApi } from '../telegram/telegram-api';

const TOKEN = /^\d+:[\w-]{20,}$/;

/** All kinds of messages that start tasks. Telegram sends no others. */
const UPDATES = [
  'message',
  'edited_message',
  'channel_post',
  'edited_channel_post',
  'callback_query',
];

const refusal = (message: string): ServiceAnswer => ({ ok: false, message });

/** Has Telegram post what people write to a bot to an address. */
export async function registerTelegramWebhook(
  token: string,
  url: string,
  secret: string,
): Promise<ServiceAnswer> {
  const botToken = token.trim();
  if (!TOKEN.test(botToken)) {
    return refusal(
      "That doesn't look like a bot token (expected 123456:ABC…). Get one from @BotFather.",
    );
  }
  if (!url.startsWith('https://')) {
    return refusal(
      'Telegram requires an HTTPS webhook URL — connect the managed relay or use the tunnel.',
    );
  }
  const bot = await telegramGetMe(botToken);
  if (!bot.ok) return refusal(bot.message);
  const answer = await tgApi(
    botToken,
    'setWebhook',
    { url, secret_token: secret, drop_pending_updates: false, allowed_updates: UPDATES },
    { timeoutMs: 20_000 },
  );
  if (!answer.ok) return refusal(answer.description || 'Telegram rejected the webhook URL.');
  return {
    ok: true,
    message: `${bot.message} Webhook registered — Telegram now posts updates to ${url}.`,
  };
}

/** Asks Telegram where it posts to, and whether that works. */
export async function telegramDiagnose(
  token: string,
): Promise<ServiceAnswer & { readonly url?: string }> {
  const botToken = token.trim();
  if (!TOKEN.test(botToken)) return refusal('Enter the bot token to check the connection.');
  const answer = await tgApi(botToken, 'getWebhookInfo', undefined, { timeoutMs: 15_000 });
  if (!answer.ok || !isRecord(answer.result)) {
    return refusal(answer.description || 'Telegram rejected the token.');
  }
  const url = plainText(answer.result['url']);
  if (!url) {
    return refusal('No webhook is registered with Telegram — click Connect to register it.');
  }
  const problem = plainText(answer.result['last_error_message']);
  if (problem) {
    return { ...refusal(`Webhook set to ${url}, but Telegram reports: ${problem}`), url };
  }
  const waiting = Number(answer.result['pending_update_count']) || 0;
  const queued = waiting ? ` (${waiting} update(s) queued)` : '';
  return {
    ok: true,
    message: `Webhook active at ${url}${queued}. Send your bot a message to trigger a task.`,
    url,
  };
}
