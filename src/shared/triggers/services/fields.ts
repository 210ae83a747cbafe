import { plainText } from '#shared/workflow/json-value';

/** The text of the first value that says something. Objects and lists say nothing. */
export function firstText(...values: readonly unknown[]): string {
  for (const value of values) {
    const text = typeof value === 'object' || !value ? '' : plainText(value).trim();
    if (text) return text;
  }
  return '';
}

/** The value at a dotted path; items of lists are reached by their number. */
export function textAt(value: unknown, path: string): string {
  let found = value;
  for (const key of path.split('.')) {
    if (typeof found !== 'object' || found === null || !Object.hasOwn(found, key)) return '';
    found = Reflect.get(found, key);
  }
  if (typeof found === 'object' && found !== null) return JSON.stringify(found);
  return plainText(found).trim();
}
