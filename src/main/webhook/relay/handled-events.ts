import { parseJson } from '#shared/workflow/json-value';

import { settingsRepo } from '../../database/repos/settings-repo';

const KEY = 'webhook.relay.handledEvents';
const MOST_IDS = 1000;

/**
 * Remembers which events were handed over, the newest thousand of them. The relay sends an event
 * again until it is acknowledged, also after this application was killed in between.
 */
export class HandledEvents {
  #ids: Set<string> | undefined;

  /** False when the event was handed over before. */
  begin(id: string): boolean {
    const ids = (this.#ids ??= readIds());
    if (ids.has(id)) return false;
    ids.add(id);
    if (ids.size > MOST_IDS) ids.delete(ids.values().next().value ?? '');
    return true;
  }

  /** Notes on disk what was handled. What a crash interrupts before comes again. */
  keep(): void {
    settingsRepo.set(KEY, JSON.stringify([...(this.#ids ?? [])]));
  }
}

function readIds(): Set<string> {
  const stored = parseJson(settingsRepo.get(KEY) ?? '');
  return new Set(Array.isArray(stored) ? stored.map(String) : []);
}
