import type { DataRecord } from '#shared/dashboards/record-value';
import { startOf } from '#shared/text/start-of';

/** Characters that the records of one page may hold together. */
const MOST_TEXT = 2_000_000;
const SHORTEST = 1000;

/** The records with their longest texts cut, if all together they are too much for a window. */
export function fittingTexts(records: readonly DataRecord[]): DataRecord[] {
  const limit = Math.max(SHORTEST, Math.floor(MOST_TEXT / (records.length || 1)));
  const fitting = (value: unknown) =>
    typeof value === 'string' && value.length > limit
      ? `${startOf(value, limit)}… [${value.length - limit} more characters]`
      : value;
  return records.map((record) =>
    Object.fromEntries(Object.entries(record).map(([key, value]) => [key, fitting(value)])),
  );
}
