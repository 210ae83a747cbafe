import { WEBHOOK_PROVIDERS, type WebhookProvider } from '#shared/records/webhook';
import { samplePayload } from '#shared/triggers/webhook-services';

/** A sample event of one service. */
export interface EventPreset {
  readonly id: string;
  readonly label: string;
  readonly provider: WebhookProvider;
  readonly headers: Readonly<Record<string, string>>;
  /** A text is sent as it stands, everything else as JSON. */
  readonly body: unknown;
}

const JSON_TYPE = { 'content-type': 'application/json' };
const FORM_TYPE = { 'content-type': 'application/x-www-form-urlencoded' };

const github = (event: string) => ({ ...JSON_TYPE, 'x-github-event': event });
const repository = { full_name: 'octocat/hello-world' };
const sender = { login: 'octocat' };

const MORE: readonly EventPreset[] = [
  {
    id: 'generic-text',
    label: 'Plain text',
    provider: 'generic',
    headers: { 'content-type': 'text/plain' },
    body: 'Summarise the news of today.',
  },
  {
    id: 'slack-message',
    label: 'Message in a channel',
    provider: 'slack',
    headers: JSON_TYPE,
    body: {
      type: 'event_callback',
      event: { type: 'message', text: 'Is the build green?', user: 'U123', channel: 'C123' },
    },
  },
  {
    id: 'telegram-photo',
    label: 'Text below a picture',
    provider: 'telegram',
    headers: JSON_TYPE,
    body: {
      message: {
        message_id: 2,
        chat: { id: 1 },
        caption: 'What does this receipt say?',
        from: { username: 'tester' },
      },
    },
  },
  {
    id: 'github-pull-request',
    label: 'Pull request opened',
    provider: 'github',
    headers: github('pull_request'),
    body: {
      action: 'opened',
      pull_request: { title: 'Add a dark theme', body: 'Follows the system.' },
      repository,
      sender,
    },
  },
  {
    id: 'github-push',
    label: 'Push',
    provider: 'github',
    headers: github('push'),
    body: {
      ref: 'refs/heads/main',
      commits: [{ message: 'Fix the login form' }],
      pusher: { name: 'octocat' },
      repository,
      sender,
    },
  },
  {
    id: 'discord-command',
    label: 'Slash command',
    provider: 'discord',
    headers: JSON_TYPE,
    body: {
      type: 2,
      data: { name: 'ask', options: [{ name: 'question', value: 'What is new?' }] },
      member: { user: { username: 'tester' } },
    },
  },
];

const FIRST_LABELS: Readonly<Record<WebhookProvider, string>> = {
  generic: 'JSON with a prompt',
  slack: 'Slash command',
  telegram: 'Message to the bot',
  github: 'Issue opened',
  discord: 'Forwarded message',
};

/** The samples that "Test" sends come first. */
export const EVENT_PRESETS: readonly EventPreset[] = WEBHOOK_PROVIDERS.flatMap((provider) => {
  const { headers, body, raw } = samplePayload(provider);
  const first = {
    id: `${provider}-sample`,
    label: FIRST_LABELS[provider],
    provider,
    headers: { ...(raw ? FORM_TYPE : JSON_TYPE), ...headers },
    body: raw || body,
  };
  return [first, ...MORE.filter((preset) => preset.provider === provider)];
});

/** Those of the service, or all when it has none. */
export function presetsFor(provider: WebhookProvider | undefined): readonly EventPreset[] {
  const own = EVENT_PRESETS.filter((preset) => preset.provider === provider);
  return own.length > 0 ? own : EVENT_PRESETS;
}

export const formatted = (value: unknown): string => JSON.stringify(value, null, 2);
