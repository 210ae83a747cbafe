/*
 * Describes Discord as a source of webhook deliveries and turns a request body into the message
 * for a run. `read` prefers the plain `content` of a forwarded message and falls back to
 * `commandText`, which rebuilds a slash command from its name and option values. Pings, deliveries
 * by bots and bodies without text give undefined.
 */
import type { WebhookMessage, WebhookRequest } from '#shared/records/webhook';
import { plainText, recordOf } from '#shared/workflow/json-value';

import { firstText } from './fields';
import { SAMPLE_TEXT, type WebhookServiceFacts } from './service-facts';

/** The type of the interaction by which Discord tries an address out. */
const PING = 1;

/**
 * `read` can be named here before it is defined because function declarations are hoisted; as a
 * `const` arrow below, it would throw while the module loads.
 */
export const discord: WebhookServiceFacts = {
  label: 'Discord',
  icon: 'message',
  summary: 'People type a command on your Discord server.',
  modes: ['discord-ed25519'],
  eventIdHeader: 'x-orvane-event-id',
  read,
  samples: [
    { label: 'Forwarded message', body: { content: SAMPLE_TEXT, author: { username: 'tester' } } },
    {
      label: 'Slash command',
      body: {
        type: 2,
        data: { name: 'ask', options: [{ name: 'question', value: 'What is new?' }] },
        member: { user: { username: 'tester' } },
      },
    },
  ],
  guide: {
    label: 'Discord',
    fields: [
      {
        key: 'signingSecret',
        label: 'Discord application public key',
        placeholder: '64 hexadecimal characters',
        type: 'password',
      },
    ],
    steps: [
      {
        text: 'Open the Discord Developer Portal and pick your application (or create one).',
        link: {
          label: 'Open Discord applications',
          url: 'https://discord.com/developers/applications',
        },
      },
      {
        text: 'On General Information, copy the Public Key, paste it below and click Enable verification — Discord signs every request with it and Orvane refuses anything that does not verify.',
      },
      {
        text: 'Paste the Webhook URL above into Interactions Endpoint URL and save. Discord immediately sends a verification ping, which Orvane answers automatically.',
      },
      {
        text: 'Add a slash command to the application. When someone runs it, whatever they typed becomes the prompt and Orvane runs the workflow with it.',
      },
      {
        text: 'Prefer plain channel messages? Make a second trigger with the source Generic, and point any bot or automation (relay / Zapier / Make) at its URL with a JSON body { "content": "…" }.',
      },
    ],
  },
};

/** Messages that somebody forwards, and slash commands with what was typed after them. */
function read({ body }: WebhookRequest): WebhookMessage | undefined {
  const interaction = recordOf(body);
  const { author, member, user } = interaction;
  // Forwarded messages name an `author`. Interactions carry the user inside `member` on a server,
  // and as `user` in a direct message.
  const person = recordOf(author || recordOf(member)['user'] || user);
  if (interaction['type'] === PING || person['bot'] === true) return undefined;
  const text = firstText(interaction['content']) || commandText(recordOf(interaction['data']));
  if (!text) return undefined;
  // `firstText` gives '' for a missing channel, and `||` turns that into undefined, so `chatId` is
  // never an empty string.
  return {
    text,
    sender: firstText(person['username']) || 'discord',
    chatId: firstText(interaction['channel_id']) || undefined,
  };
}

function commandText({ name, options }: Record<string, unknown>): string {
  const command = firstText(name);
  if (!command) return '';
  const values = Array.isArray(options)
    ? options.map((option) => plainText(recordOf(option)['value']).trim())
    : [];
  // Option names are left out and empty values dropped: the sample command becomes "/ask What is
  // new?", and a command without options just "/ask".
  return [`/${command}`, ...values].filter(Boolean).join(' ');
}
