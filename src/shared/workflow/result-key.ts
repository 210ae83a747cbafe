import { plainText } from '#shared/workflow/json-value';

const MAX_RESULT_KEY_LENGTH = 80;

/** Names that reach into an object's prototype instead of its own fields. */
export const unsafeVariableKeys: ReadonlySet<string> = new Set([
  '__proto__',
  'prototype',
  'constructor',
]);

/**
 * The key under which a step may publish a result, made from anything that was configured.
 * The empty text means that nothing usable is left.
 */
export function cleanResultKey(value: unknown): string {
  const key = plainText(value)
    .trim()
    .replace(/^results\./, '')
    .replace(/[^A-Za-z0-9_.-]/g, '')
    .replace(/^[^A-Za-z_]+/, '')
    .slice(0, MAX_RESULT_KEY_LENGTH);
  const unsafe = key.split('.').some((segment) => unsafeVariableKeys.has(segment.toLowerCase()));
  return unsafe ? '' : key;
}
