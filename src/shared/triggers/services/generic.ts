/*
 * Describes the catch-all webhook source and reads a message out of whatever a program sends.
 * `read` looks for a handful of common fields in the body and falls back to the raw request text,
 * so a sender needs no fixed format.
 */
import type { WebhookMessage, WebhookRequest } from '#shared/records/webhook';
import { recordOf } from '#shared/workflow/json-value';

import { firstText } from './fields';
import { SAMPLE_TEXT, type WebhookServiceFacts } from './service-facts';

export const generic: WebhookServiceFacts = {
  label: 'Generic (any JSON / HTTP)',
  icon: 'bolt',
  summary:
    'Any program or service that can send a web request. It gets an address of its own here.',
  modes: ['url-token', 'generic-sha256', 'connector-hmac-sha256'],
  eventIdHeader: 'x-orvane-event-id',
  read,
  samples: [
    { label: 'JSON with a prompt', body: { prompt: SAMPLE_TEXT, sender: 'tester' } },
    {
      label: 'Plain text',
      headers: { 'content-type': 'text/plain' },
      raw: 'Summarise the news of today.',
    },
  ],
  guide: {
    label: 'Generic',
    fields: [
      {
        key: 'signingSecret',
        label: 'HMAC signing secret',
        placeholder: 'Use the same secret in the sending system',
        type: 'password',
      },
    ],
    steps: [
      {
        text: 'From any service, script or automation, send an HTTP POST to the webhook URL above.',
      },
      {
        text: 'Body can be JSON { "prompt": "Do X" } (also accepts text / message / content) or raw text.',
      },
      {
        text: 'Steps read every field of the JSON, such as {{ input.params.payload.order.id }}.',
      },
      {
        text: 'For signed delivery, send X-Orvane-Timestamp as Unix seconds and X-Orvane-Signature as sha256=HMAC-SHA256(secret, timestamp + "." + exact raw body).',
      },
    ],
  },
};

/** Any JSON, form or plain text. Without a known field the whole body is the message. */
function read({ body, raw }: WebhookRequest): WebhookMessage | undefined {
  const { prompt, text, message, content, sender, user, from } = recordOf(body);
  // The order decides which field wins. `firstText` skips blanks, objects and lists, so {
  // "prompt": "", "message": "Hi" } gives "Hi", while { "order": { "id": 7 } } is passed on as its
  // raw JSON.
  const found = firstText(prompt, text, message, content, raw);
  if (!found) return undefined;
  // A `user` that is an object is skipped as well, so the sender is then taken from `from`, or
  // else is "webhook".
  return { text: found, sender: firstText(sender, user, from) || 'webhook' };
}
