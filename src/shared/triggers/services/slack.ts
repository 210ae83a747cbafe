/*
 * Describes Slack as a webhook source and reads two shapes of delivery: slash commands sent as
 * forms and channel events sent as JSON. `read` decides between `readCommand` and `readEvent`, and
 * both end in `message`, which refuses empty text and fills in the missing sender.
 * `stripSlackMentions` cleans the text of events only.
 */
import type { WebhookMessage, WebhookRequest } from '#shared/records/webhook';
import { recordOf } from '#shared/workflow/json-value';

import { firstText } from './fields';
import { SAMPLE_TEXT, type WebhookServiceFacts } from './service-facts';

export const slack: WebhookServiceFacts = {
  label: 'Slack',
  icon: 'message',
  summary: 'People type a command, such as /orvane, in Slack.',
  modes: ['slack-v0'],
  eventIdHeader: 'x-slack-request-timestamp',
  read,
  samples: [
    {
      label: 'Slash command',
      raw: `command=%2Forvane&text=${encodeURIComponent(SAMPLE_TEXT)}&user_name=tester`,
    },
    {
      label: 'Message in a channel',
      body: {
        type: 'event_callback',
        event: { type: 'message', text: 'Is the build green?', user: 'U123', channel: 'C123' },
      },
    },
  ],
  guide: {
    label: 'Slack',
    fields: [
      {
        key: 'signingSecret',
        label: 'Slack signing secret',
        placeholder: 'From Basic Information > App Credentials',
        type: 'password',
      },
    ],
    steps: [
      {
        text: 'Create a Slack app — choose “From scratch” and pick your workspace.',
        link: { label: 'Open Slack apps', url: 'https://api.slack.com/apps' },
      },
      {
        text: 'Open Settings → Basic Information and copy the Signing Secret under App Credentials. Paste it below and click Enable verification: Orvane takes nothing from Slack before.',
      },
      {
        text: 'Open Features → Slash Commands → Create New Command. Set a command (e.g. /orvane) and paste the Webhook URL above as the Request URL, then Save.',
      },
      { text: 'Open Settings → Install App and install it to your workspace.' },
      {
        text: 'In Slack, type your command (e.g. /orvane fix the login bug). Slack posts your message to Orvane, which runs the workflow with it.',
      },
      {
        text: 'Want to trigger on every message instead of a command? Use Features → Event Subscriptions with the same Request URL — Orvane auto-confirms it.',
      },
    ],
  },
};

/** Slash commands arrive as forms, and what people write in channels as events. */
function read({ body, raw }: WebhookRequest): WebhookMessage | undefined {
  // The form is recognised by its raw text, whatever `body` holds; a request without a parsed body
  // is read as a form too.
  const isCommand = raw.includes('command=') && raw.includes('text=');
  return body == null || isCommand ? readCommand(raw) : readEvent(recordOf(body));
}

function readCommand(raw: string): WebhookMessage | undefined {
  const form = new URLSearchParams(raw);
  // `get` returns decoded values, and null for a missing field, which `firstText` passes over. The
  // command's own name is not part of the text: "/orvane fix it" gives "fix it".
  return message(form.get('text'), form.get('user_name'), form.get('channel_id'));
}

function readEvent(body: Record<string, unknown>): WebhookMessage | undefined {
  const event = recordOf(body['event']);
  // Orvane's own answers are written by a bot, too.
  const isFromBot = Boolean(event['bot_id']) || event['subtype'] === 'bot_message';
  // The address check carries no message. Skipping bots prevents a loop in which an answer posted
  // to the channel starts another run.
  if (body['type'] === 'url_verification' || isFromBot) return undefined;
  // A message that is nothing but a mention becomes empty here, so `message` returns undefined for
  // it.
  const text = stripSlackMentions(firstText(event['text']));
  return message(text, event['user'], event['channel'], body['channel_id']);
}

/**
 * `chats` are candidates in order of preference; the first with text becomes `chatId`.
 */
function message(
  text: unknown,
  sender: unknown,
  ...chats: readonly unknown[]
): WebhookMessage | undefined {
  const found = firstText(text);
  if (!found) return undefined;
  return {
    text: found,
    sender: firstText(sender) || 'slack',
    chatId: firstText(...chats) || undefined,
  };
}

export const stripSlackMentions = (text: string): string =>
  text
    .replace(/<@[a-z\d]+>/gi, ' ')
    .replace(/\s+/g, ' ')
    .trim();
