/*
 * Follows JSON pointers inside one document until it reaches a value that is no local reference, a
 * place that does not exist, or a reference already on the way.
 */
import { isRecord } from '#shared/workflow/json-value';

export interface Resolved {
  readonly value: unknown;
  /** The references on the way here: following one again would never end. */
  readonly seen: ReadonlySet<string>;
}

const NONE_SEEN: ReadonlySet<string> = new Set();

/** Follows `$ref` within the document. Other files are never fetched. */
export function resolveReference(
  value: unknown,
  document: unknown,
  seen: ReadonlySet<string> = NONE_SEEN,
): Resolved {
  let resolved: Resolved = { value, seen };
  for (;;) {
    const reference = isRecord(resolved.value) ? resolved.value.$ref : undefined;
    if (typeof reference !== 'string' || !reference.startsWith('#/')) return resolved;
    // The value returned here is still the record with its `$ref`, so `A` to `B` to `A` ends
    // instead of looping.
    if (resolved.seen.has(reference)) return resolved;
    // A new set is made because branches side by side share the one they were given.
    resolved = {
      value: valueAt(document, reference),
      seen: new Set([...resolved.seen, reference]),
    };
  }
}

function valueAt(document: unknown, reference: string): unknown {
  // `~1` goes first: `~01` must end as `~1`, not as a slash.
  const keys = reference
    .slice(2)
    .split('/')
    .map((key) => key.replaceAll('~1', '/').replaceAll('~0', '~'));
  return keys.reduce<unknown>(
    (place, key) =>
      typeof place === 'object' && place !== null && Object.hasOwn(place, key)
        ? Reflect.get(place, key)
        : undefined,
    document,
  );
}
