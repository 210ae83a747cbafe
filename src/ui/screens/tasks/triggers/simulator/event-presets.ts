import { WEBHOOK_PROVIDERS, type WebhookProvider } from '#shared/records/webhook';
import { WEBHOOK_SERVICES } from '#shared/triggers/webhook-services';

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

/** The samples that "Test" sends come first. */
export const EVENT_PRESETS: readonly EventPreset[] = WEBHOOK_PROVIDERS.flatMap((provider) =>
  WEBHOOK_SERVICES[provider].samples.map(({ label, headers, body, raw }, place) => ({
    id: `${provider}-${place}`,
    label,
    provider,
    headers: { ...(raw ? FORM_TYPE : JSON_TYPE), ...headers },
    body: raw || body,
  })),
);

/** Those of the service, or all when it has none. */
export function presetsFor(provider: WebhookProvider | undefined): readonly EventPreset[] {
  const own = EVENT_PRESETS.filter((preset) => preset.provider === provider);
  return own.length > 0 ? own : EVENT_PRESETS;
}

export const formatted = (value: unknown): string => JSON.stringify(value, null, 2);
