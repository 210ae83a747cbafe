import { randomUUID } from 'node:crypto';

import { encryptSecret } from '../../core/crypto';
import { readToken } from '../../database/repos/read-token';
import { settingsRepo } from '../../database/repos/settings-repo';
import { webhookTriggerRepo } from '../../database/repos/webhook-trigger-repo';

const KEYS = {
  apiBase: 'webhook.relay.apiBaseUrl',
  publicBase: 'webhook.relay.publicBaseUrl',
  deviceId: 'webhook.relay.deviceId',
  token: 'webhook.relay.token',
  enabled: 'webhook.relay.enabled',
  lastSyncAt: 'webhook.relay.lastSyncAt',
  lastPollAt: 'webhook.relay.lastPollAt',
  lastError: 'webhook.relay.lastError',
} as const;

const urlKey = (triggerId: string) => `webhook.relay.trigger.${triggerId}.url`;

type PlainKey = Exclude<keyof typeof KEYS, 'token' | 'deviceId'>;

/** What the relay client keeps between two starts. */
export const relaySettings = {
  /** Undefined when it was never written, empty once it was cleared. */
  get: (key: PlainKey): string | undefined => settingsRepo.get(KEYS[key]),

  /** Each poll says mostly the same again, and only what is new is worth a write. */
  set(values: Partial<Record<PlainKey, string>>): void {
    for (const [name, value] of Object.entries(values)) {
      const key = KEYS[name as PlainKey];
      if (settingsRepo.get(key) !== value) settingsRepo.set(key, value);
    }
  },

  /** Lets this computer call the relay. */
  token(): string | null {
    const sealed = settingsRepo.get(KEYS.token);
    return (sealed && readToken(sealed, 'The managed relay')) || null;
  },
  setToken: (token: string): void => settingsRepo.set(KEYS.token, token && encryptSecret(token)),

  /** Made when it is first needed, and kept for ever. */
  deviceId(): string {
    const known = settingsRepo.get(KEYS.deviceId);
    if (known) return known;
    const id = randomUUID();
    settingsRepo.set(KEYS.deviceId, id);
    return id;
  },

  /** The public address of a trigger, empty when the relay gave it none. */
  triggerUrl: (triggerId: string): string => settingsRepo.get(urlKey(triggerId)) ?? '',
  setTriggerUrl: (triggerId: string, url: string): void => settingsRepo.set(urlKey(triggerId), url),

  /** The origin of the public addresses. Older relays tell it only through those of triggers. */
  publicBase(): string | null {
    const stored = settingsRepo.get(KEYS.publicBase);
    if (stored) return stored;
    const urls = webhookTriggerRepo.list().map(({ id }) => URL.parse(relaySettings.triggerUrl(id)));
    const origin = urls.find((url) => url !== null)?.origin;
    if (!origin) return null;
    settingsRepo.set(KEYS.publicBase, origin);
    return origin;
  },
};
