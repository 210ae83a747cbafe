/** The current time as every table stores it: ISO 8601 in UTC, to the millisecond. */
export const now = () => new Date().toISOString();

/** The JSON text to store. Null stays null, and what is absent stays absent, as in a patch. */
export const toJson = (value: unknown): string | null | undefined =>
  value === null || value === undefined ? value : JSON.stringify(value);

/** The value of a stored JSON text, or `fallback` when there is none or it does not parse. */
export function safeParse<T>(json: string | null | undefined, fallback: T): T {
  if (!json) return fallback;
  try {
    return JSON.parse(json) ?? fallback;
  } catch {
    return fallback;
  }
}

/** The record without its absent fields, so that a patch keeps the columns it does not name. */
export function stripUndefined<T extends object>(record: T): Partial<T> {
  const result = { ...record };
  for (const key in result) if (result[key] === undefined) delete result[key];
  return result;
}
