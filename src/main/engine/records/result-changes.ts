import { isDeepStrictEqual } from 'node:util';

import type { JsonRecord } from '#shared/workflow/json-value';

/**
 * Which results a step has added or changed. It is told of each write, so its cost does not grow with
 * what other steps have published.
 */
export class ResultChanges {
  readonly #earlier = new Map<string, { readonly value: unknown } | null>();

  /** Call it before the write. */
  beforeWrite(results: JsonRecord, key: string): void {
    if (this.#earlier.has(key)) return;
    this.#earlier.set(key, Object.hasOwn(results, key) ? { value: results[key] } : null);
  }

  /** The entries that are new, or no longer what they were. Removed ones do not count. */
  of(results: JsonRecord): JsonRecord {
    const changed = [...this.#earlier]
      .filter(([key, earlier]) => Object.hasOwn(results, key) && !isSame(earlier, results[key]))
      .map(([key]) => [key, results[key]]);
    return Object.fromEntries(changed);
  }
}

function isSame(earlier: { readonly value: unknown } | null, value: unknown): boolean {
  return earlier !== null && isDeepStrictEqual(earlier.value, value);
}
