import { isRecord, parseJson, plainText } from '#shared/workflow/json-value';

import { decryptSecret } from '../core/crypto';
import { createLogger } from '../core/logger';
import { webhookTriggerRepo } from '../database/repos/webhook-trigger-repo';

/** What the user entered to connect a trigger, and the secret that the service signs with. */
export type TriggerCredentials = Readonly<Record<string, string>>;

const log = createLogger('webhook');

/** Null when there are none that can be read. */
export function triggerCredentials(id: string): TriggerCredentials | null {
  const sealed = webhookTriggerRepo.getCredentials(id);
  if (!sealed) return null;
  try {
    const credentials = parseJson(decryptSecret(sealed));
    if (!isRecord(credentials)) return null;
    return Object.fromEntries(
      Object.entries(credentials).map(([key, value]) => [key, plainText(value)]),
    );
  } catch (error) {
    log.warn('The credentials of a trigger can no longer be read', { id, error });
    return null;
  }
}

/** The token of the bot, or of the account, that a trigger is connected with. */
export const triggerToken = (id: string): string | null =>
  triggerCredentials(id)?.['token']?.trim() || null;
