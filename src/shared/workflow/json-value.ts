/** Reading JSON values whose shape nobody has checked yet. None of these throws. */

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

/** A value as text, the empty text when it is missing. Objects all read alike. */
export function plainText(value: unknown): string {
  if (value == null) return '';
  if (Array.isArray(value)) return value.map(plainText).join(',');
  return isRecord(value) ? '[object Object]' : String(value);
}
