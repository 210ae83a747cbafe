/** Reading JSON values whose shape nobody has checked yet. Only `readExactJson` throws. */

import { exactInteger } from '#shared/data-sources/collected-rows';

export type JsonRecord = Record<string, unknown>;

export function isRecord(value: unknown): value is JsonRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** The value, or an empty record in the place of anything else. */
export const recordOf = (value: unknown): JsonRecord => (isRecord(value) ? value : {});

/** The value of a JSON text, or undefined when it does not parse. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** What may be a whole number with more digits than numbers can hold. */
const LONG_NUMBER = /(?:^|[:,[\s])-?\d{16}/;
/** The same in a valid text, or a part of a string. */
const LONG_DIGITS = /(?<![\d.eE+-])-?\d{16,}(?![\d.eE])/g;

/** The same, but long ids stay texts: as numbers they would change, and name other records. */
export function parseExactJson(text: string): unknown {
  const value = parseJson(text);
  if (value === undefined || !LONG_NUMBER.test(text)) return value;
  // Strings are followed by their quotes: a pattern for whole ones fails when they are very long.
  let quote = text.indexOf('"');
  let inString = false;
  const exact = text.replace(LONG_DIGITS, (digits, at: number) => {
    while (quote !== -1 && quote < at) {
      let escapes = quote;
      while (text[escapes - 1] === '\\') escapes--;
      if ((quote - escapes) % 2 === 0) inString = !inString;
      quote = text.indexOf('"', quote + 1);
    }
    return inString ? digits : JSON.stringify(exactInteger(digits));
  });
  return JSON.parse(exact);
}

/** The same for a text that somebody wrote. Throws what is wrong with it. */
export const readExactJson = (text: string): unknown => parseExactJson(text) ?? JSON.parse(text);

/** Whether a value stands for a number of which `parseExactJson` has kept all digits. */
export const isLongNumber = (value: unknown): boolean =>
  typeof value === 'string' && /^-?[1-9]\d{15,}$/.test(value) && exactInteger(value) === value;

/** A value as text, the empty text when it is missing. Objects all read alike. */
export function plainText(value: unknown): string {
  if (value == null) return '';
  if (Array.isArray(value)) return value.map(plainText).join(',');
  return isRecord(value) ? '[object Object]' : String(value);
}
