import { plainText } from '#shared/workflow/json-value';

/** Under these keys a run of an app has facts of its own, in the place of what was filled in. */
export const RUN_KEYS: ReadonlySet<string> = new Set([
  'appId',
  'appName',
  'values',
  'approvalMode',
]);

/** A key in camel case: "First Name" gives "firstName". Never empty. */
export function normalizeFieldKey(value: unknown): string {
  const [first = '', ...rest] = plainText(value)
    .replace(/([a-z0-9])([A-Z])/g, '$1 $2')
    .split(/[^A-Za-z0-9]+/)
    .filter(Boolean)
    .map((word) => word.toLowerCase());
  const key = [first, ...rest.map(capitalised)].join('');
  return key.replace(/^[^A-Za-z]+/, '') || 'field';
}

export const capitalised = (word: string): string => word.charAt(0).toUpperCase() + word.slice(1);
