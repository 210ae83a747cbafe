import type {
  PayloadPaths,
  WebhookMessage,
  WebhookProvider,
  WebhookRequest,
} from '#shared/records/webhook';

import { discord } from './services/discord';
import { textAt } from './services/fields';
import { generic } from './services/generic';
import { github } from './services/github';
import type { ConnectionGuide, WebhookServiceFacts } from './services/service-facts';
import { slack } from './services/slack';
import { telegram } from './services/telegram';

export const WEBHOOK_SERVICES: Readonly<Record<WebhookProvider, WebhookServiceFacts>> = {
  generic,
  slack,
  telegram,
  github,
  discord,
};

/** The first sample of a service as if it had just arrived. */
export function samplePayload(provider: WebhookProvider): WebhookRequest {
  const { headers = {}, body = null, raw = '' } = WEBHOOK_SERVICES[provider].samples[0];
  return { headers, body, raw };
}

/** What a delivery says. The trigger's own paths count before what is known about the service. */
export function parseWebhook(
  provider: WebhookProvider,
  request: WebhookRequest,
  paths: PayloadPaths | null,
): WebhookMessage | undefined {
  const hasPaths = paths && Object.keys(paths).length > 0;
  return hasPaths ? readAt(paths, request.body) : WEBHOOK_SERVICES[provider].read(request);
}

function readAt(paths: PayloadPaths, body: unknown): WebhookMessage | undefined {
  const text = textAt(body, paths.text ?? '');
  if (!text) return undefined;
  const chatId = paths.chatId === undefined ? '' : textAt(body, paths.chatId);
  return {
    text,
    sender: textAt(body, paths.sender ?? '') || 'webhook',
    chatId: chatId || undefined,
  };
}

/** The prompt of a task. What a message says is put in as it stands, and never filled in itself. */
export function renderWebhookPrompt(
  template: string | null,
  { text, sender }: Pick<WebhookMessage, 'text' | 'sender'>,
): string {
  if (!template?.trim()) return text;
  return template.replace(/\{\{\s*(text|sender|raw)\s*\}\}/g, (_, name) =>
    name === 'sender' ? sender : text,
  );
}

/** The guide for a trigger that was made from what a connector says about its service. */
export const connectorGuide = (name = 'the connector'): ConnectionGuide => ({
  label: name,
  fields: [
    {
      key: 'signingSecret',
      label: `Secret code from ${name}`,
      placeholder: `Find this in ${name}'s own webhook settings`,
      type: 'password',
    },
  ],
  steps: [
    {
      text: `Open ${name}'s own settings and set up an outgoing notification (sometimes called a "webhook") pointed at the URL above.`,
    },
    {
      text: `${name} will give you a secret code for this — paste it below. Orvane uses it to confirm messages really come from ${name} and weren't tampered with.`,
    },
  ],
});
