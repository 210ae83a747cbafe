import { isRecord } from '#shared/workflow/json-value';

/**
 * The same value, made of the objects that are known already wherever nothing changed. So only what
 * differs is drawn again, and a way back to known values is seen as such.
 */
export function withKnownParts<T>(known: unknown, next: T): T;
export function withKnownParts(known: unknown, next: unknown): unknown {
  if (Array.isArray(known) && Array.isArray(next)) {
    const parts = next.map((part, index) => withKnownParts(known[index], part));
    return haveSameItems(known, parts) ? known : parts;
  }
  if (isRecord(known) && isRecord(next)) {
    const names = Object.keys(next);
    const parts = names.map((name) => withKnownParts(known[name], next[name]));
    const isSame =
      haveSameItems(Object.keys(known), names) && haveSameItems(Object.values(known), parts);
    return isSame ? known : Object.fromEntries(names.map((name, index) => [name, parts[index]]));
  }
  return next;
}

const haveSameItems = (one: readonly unknown[], other: readonly unknown[]) =>
  one.length === other.length && one.every((item, index) => item === other[index]);
