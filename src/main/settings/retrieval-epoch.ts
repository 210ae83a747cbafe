import { now } from '../database/client';
import { KEYS } from '../database/repos/settings-keys';
import { settingsRepo } from '../database/repos/settings-repo';

/** Notes that knowledge is found in another way from now on, so that older answers do not mislead. */
export function markRetrievalEpoch(): void {
  settingsRepo.set(KEYS.retrievalEpoch, now());
}

export function getRetrievalEpoch(): string | null {
  return settingsRepo.get(KEYS.retrievalEpoch) || null;
}
