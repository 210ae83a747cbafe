/** Times as people read them and as machines count them, in seconds or milliseconds since 1970. */

const countsSeconds = (unit: string) => unit.trim().toLowerCase().startsWith('s');

export function epochToIso(value: string, unit: string): string {
  // `Number` reads an empty text as 0, which is the start of 1970.
  const epoch = Number(value.trim());
  if (!Number.isFinite(epoch)) throw new Error('Epoch value must be a number.');
  const time = new Date(countsSeconds(unit) ? epoch * 1000 : epoch);
  // A `Date` reaches 8.64e15 milliseconds either side of 1970; beyond that `toISOString` would
  // throw its own RangeError.
  if (Number.isNaN(time.getTime())) {
    throw new Error('Epoch value is out of the representable date range.');
  }
  return time.toISOString();
}

export function isoToEpoch(value: string, unit: string): string {
  const time = Date.parse(value.trim());
  if (Number.isNaN(time)) {
    throw new Error(
      'Date value could not be parsed. Use an ISO 8601 date/time, e.g. 2026-07-23T10:00:00Z.',
    );
  }
  // Rounds towards the past, also before 1970: -1 millisecond becomes second -1, not 0.
  return String(countsSeconds(unit) ? Math.floor(time / 1000) : time);
}
