import { isRecord, parseExactJson, plainText } from '#shared/workflow/json-value';

/** What the texts that people write into a step's inputs mean. */

const YES = new Set(['yes', 'true', '1', 'on']);

export function isYes(value: unknown): boolean {
  return YES.has(plainText(value).trim().toLowerCase());
}

/** The value of JSON text, or the text itself; null when there is none. */
export function safeJson(text: string | null | undefined): unknown {
  if (!text) return null;
  const value = parseExactJson(text);
  return value === undefined ? text : value;
}

const WORDS = new Map<string, unknown>([
  ['true', true],
  ['false', false],
  ['null', null],
]);

/** The value that a text stands for: a word such as "true", a number, JSON, or the text itself. */
export function coerceValue(text: string): unknown {
  const written = text.trim();
  const word = WORDS.get(written.toLowerCase());
  if (word !== undefined) return word;
  // Neither a postal code with a 0 in front nor a long id would come back as it was. A price that
  // ends with a 0 is a number like every other one: texts would be strung together, not added.
  if (/^-?(?:0|[1-9]\d*)(?:\.\d+)?$/.test(written)) {
    const number = Number(written);
    return Math.abs(number) <= Number.MAX_SAFE_INTEGER ? number : text;
  }
  return /^[[{]/.test(written) ? (parseExactJson(written) ?? text) : text;
}

/** The answer of a database counts as its rows; all else stays as it is. */
export const rowsOfAnswer = (value: unknown): unknown =>
  isRecord(value) && Array.isArray(value.rows) && typeof value.rowCount === 'number'
    ? value.rows
    : value;

/** The pairs of a list of `{ key, value }`, or the fields of an object. */
export function entriesFromPairs(value: unknown): [key: string, value: string][] {
  if (isRecord(value)) {
    return Object.entries(value).map(([key, field]) => [key, plainText(field)]);
  }
  const pairs = Array.isArray(value) ? value.filter(isRecord) : [];
  return pairs
    .map((pair): [string, string] => [plainText(pair.key), plainText(pair.value)])
    .filter(([key]) => key.trim());
}
