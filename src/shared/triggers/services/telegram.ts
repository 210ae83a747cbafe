/*
 * Describes Telegram as a webhook source and reduces an update to text, sender and chat. The
 * parsing is left to `extractTelegramMessage`, which handles messages, edits, channel posts and
 * button presses alike; `read` then narrows its result to what a webhook message holds.
 */
import type { WebhookMessage, WebhookRequest } from '#shared/records/webhook';
import { recordOf } from '#shared/workflow/json-value';

import { SAMPLE_TEXT, type WebhookServiceFacts } from './service-facts';
import { extractTelegramMessage } from './telegram-message';

export const telegram: WebhookServiceFacts = {
  label: 'Telegram',
  icon: 'send',
  summary: 'People write to a Telegram bot that belongs to you.',
  modes: ['telegram-token'],
  eventIdHeader: 'x-orvane-event-id',
  repeatsUntilTaken: true,
  read,
  samples: [
    {
      label: 'Message to the bot',
      body: {
        message: {
          message_id: 1,
          chat: { id: 1 },
          text: SAMPLE_TEXT,
          from: { username: 'tester' },
        },
      },
    },
    {
      label: 'Text below a picture',
      body: {
        message: {
          message_id: 2,
          chat: { id: 1 },
          caption: 'What does this receipt say?',
          from: { username: 'tester' },
        },
      },
    },
  ],
  guide: {
    label: 'Telegram',
    registerLabel: 'Connect bot',
    fields: [
      { key: 'token', label: 'Bot token', placeholder: '123456:ABC-def…', type: 'password' },
    ],
    steps: [
      {
        text: 'Open Telegram and start a chat with @BotFather.',
        link: { label: 'Open BotFather', url: 'https://t.me/BotFather' },
      },
      {
        text: 'Send /newbot and follow the prompts. BotFather replies with a bot token, such as 123456:ABC-def….',
      },
      {
        text: 'Paste the token and click Connect. Orvane registers the Webhook URL above with your bot (setWebhook) — Telegram then posts every message to it. Message your bot to trigger the workflow.',
      },
      {
        text: 'The first chat that writes to the bot is let in. Messages from others wait under Delivery activity until you retry one: that lets its chat in.',
      },
    ],
  },
};

/** Without its files: tasks are made of the whole message. */
function read({ body }: WebhookRequest): WebhookMessage | undefined {
  const message = extractTelegramMessage(recordOf(body));
  // Covers two cases: an update with nothing to act on, and a message that has files but no text.
  // A caption counts as text, so the second sample passes with "What does this receipt say?".
  if (!message?.text) return undefined;
  const { text, sender, chatId } = message;
  // Telegram sends chat ids as numbers, so 1 becomes "1" here. `extractTelegramMessage` lets only
  // numbers and strings through, which means the conversion never meets a missing id.
  return { text, sender, chatId: String(chatId) };
}
