import { isRecord, type JsonRecord, plainText } from '#shared/workflow/json-value';

/** How templates read values: as text, as a number, as yes or no. A missing value is undefined. */

/** A diagram of a form: its source, or what was drawn from it. */
export function isDiagramObject(value: unknown): value is JsonRecord {
  if (!isRecord(value)) return false;
  const has = (key: string) => Object.hasOwn(value, key);
  return has('markdown') || (has('engine') && (has('source') || has('link')));
}

/** As `plainText`, but null is a word of its own. */
export function textForm(value: unknown): string {
  return value === null ? 'null' : plainText(value);
}

/** As `textForm`, but a missing value is a word of its own as well. */
export function wordForm(value: unknown): string {
  return value === undefined ? 'undefined' : textForm(value);
}

/** NaN for what is no number. The empty text, null and an empty list are 0. */
export function readNumber(value: unknown): number {
  if (isRecord(value)) return NaN;
  return Number(Array.isArray(value) ? plainText(value) : value);
}

/** Empty values and the word "false" count as no, and so does a diagram that the user left out. */
export function isTruthy(value: unknown): boolean {
  if (typeof value === 'boolean') return value;
  if (Array.isArray(value)) return value.length > 0;
  return (
    Boolean(value) && value !== 'false' && !(isDiagramObject(value) && value.included === false)
  );
}
