import { type DataRecord, recordFieldValue, valueNumber } from '#shared/dashboards/record-value';

const SPARKLINE_RECORDS = 24;

export function scalarTrend(current: unknown, previous: unknown): 'up' | 'down' | 'neutral' {
  const change = valueNumber(current) - valueNumber(previous);
  if (change > 0) return 'up';
  return change < 0 ? 'down' : 'neutral';
}

/** The metric in the latest records, when there are enough for a line. */
export function scalarSparkline(records: readonly DataRecord[], metricKey: string): number[] {
  const numbers = records
    .slice(-SPARKLINE_RECORDS)
    .map((record) => valueNumber(recordFieldValue(record, metricKey)))
    .filter(Number.isFinite);
  return numbers.length > 1 ? numbers : [];
}

/** The change in percent, with one decimal. There is none from zero. */
export function changePercent(current: unknown, previous: unknown): number | undefined {
  const before = valueNumber(previous);
  const ratio = (valueNumber(current) - before) / Math.abs(before);
  return Number.isFinite(ratio) ? Math.round(ratio * 1000) / 10 : undefined;
}
