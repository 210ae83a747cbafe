import { now } from '../database/client';
import { settingsRepo } from '../database/repos/settings-repo';
import { KEYS } from './settings-keys';

/** Notes that knowledge is found in another way from now on, so that older answers do not mislead. */
export function markRetrievalEpoch(): void {
  settingsRepo.set(KEYS.retrievalEpoch, now());
}

export function getRetrievalEpoch(): string | null {
  return settingsRepo.get(KEYS.retrievalEpoch) || null;
}
