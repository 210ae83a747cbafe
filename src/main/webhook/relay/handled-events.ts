import { parseJson } from '#shared/workflow/json-value';

import { settingsRepo } from '../../database/repos/settings-repo';

const KEY = 'webhook.relay.handledEvents';
const MOST_IDS = 1000;

/**
 * Remembers which events were handled, the newest thousand of them. The relay sends an event again
 * until it is acknowledged, also after this application was killed in between.
 */
export class HandledEvents {
  #ids: Set<string> | undefined;

  has(id: string): boolean {
    return this.#known().has(id);
  }

  /** What a crash interrupts before comes again. */
  add(id: string): void {
    const ids = this.#known().add(id);
    if (ids.size > MOST_IDS) ids.delete(ids.values().next().value ?? '');
    settingsRepo.set(KEY, JSON.stringify([...ids]));
  }

  #known(): Set<string> {
    return (this.#ids ??= readIds());
  }
}

function readIds(): Set<string> {
  const stored = parseJson(settingsRepo.get(KEY) ?? '');
  return new Set(Array.isArray(stored) ? stored.map(String) : []);
}
