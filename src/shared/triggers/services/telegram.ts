import type { WebhookMessage, WebhookRequest } from '#shared/records/webhook';
import { recordOf } from '#shared/workflow/json-value';

import { firstText } from './fields';
import { SAMPLE_TEXT, type WebhookServiceFacts } from './service-facts';

export const telegram: WebhookServiceFacts = {
  label: 'Telegram',
  modes: ['telegram-token'],
  eventIdHeader: 'x-orvane-event-id',
  repeatsUntilTaken: true,
  read,
  sample: {
    body: {
      message: {
        message_id: 1,
        chat: { id: 1 },
        text: SAMPLE_TEXT,
        from: { username: 'tester' },
      },
    },
  },
  guide: {
    label: 'Telegram',
    icon: 'send',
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

/** What the simulator shows of an update. Tasks are made of the whole update, with its files. */
function read({ body }: WebhookRequest): WebhookMessage | undefined {
  const update = recordOf(body);
  const press = recordOf(update['callback_query']);
  const isPress = Boolean(press['data'] || press['from']);
  const message = recordOf(
    isPress
      ? press['message']
      : update['message'] || update['edited_message'] || update['channel_post'],
  );
  const text = isPress ? firstText(press['data']) : firstText(message['text'], message['caption']);
  if (!text) return undefined;
  const from = recordOf(isPress ? press['from'] : message['from']);
  return {
    text,
    sender: firstText(from['username'], from['first_name']) || 'telegram',
    chatId: firstText(recordOf(message['chat'])['id']) || undefined,
  };
}
