/** The current time as every table stores it: ISO 8601 in UTC, to the millisecond. */
export const now = () => new Date().toISOString();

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
