import type { WidgetDataSource } from '#shared/dashboards/definition';

/** The connection to the sample database. */
export const DEMO_DB_CONNECTION_ID = 'seed-demo-db-analytics';

/**
 * Reads the sample database. The statement is stored as one line, so it can't hold line comments.
 * Values of filters are bound: write them as `'{{filters.region}}'`, or by the conditions below.
 */
export const sql = (query: string): WidgetDataSource => ({
  sourceType: 'sql',
  connectorId: DEMO_DB_CONNECTION_ID,
  connectionId: DEMO_DB_CONNECTION_ID,
  operation: 'query',
  parameters: {},
  sqlQuery: query.replace(/\s+/g, ' ').trim(),
});

/** Calls an endpoint of a connector. It gets these parameters alone, and no stored defaults. */
export const api = (
  connectorId: string,
  operation: string,
  parameters: Readonly<Record<string, string>>,
  extra: Partial<WidgetDataSource> = {},
): WidgetDataSource => ({ sourceType: 'api', connectorId, operation, parameters, ...extra });

// Conditions for statements. `key` is that of the filter above the widgets.

/** The day of the column lies in the chosen period. */
export const inPeriod = (column: string, key = 'period'): string =>
  `substr(${column}, 1, 10) BETWEEN '{{filters.${key}.from}}' AND '{{filters.${key}.to}}'`;

/** The day of the column lies in the same number of days just before the period. */
export function inPreviousPeriod(column: string, key = 'period'): string {
  const [from, to] = [`'{{filters.${key}.from}}'`, `'{{filters.${key}.to}}'`];
  const days = `CAST(julianday(${to}) - julianday(${from}) + 1 AS INTEGER)`;
  return `(substr(${column}, 1, 10) >= date(${from}, '-' || ${days} || ' days') AND substr(${column}, 1, 10) < ${from})`;
}

/** The time of the column lies in the chosen window. */
export const inWindow = (column: string, key = 'period'): string =>
  `${column} BETWEEN '{{filters.${key}.start}}' AND '{{filters.${key}.end}}'`;

/** The time of the column lies in the window of the same length just before. */
export function inPreviousWindow(column: string, key = 'period'): string {
  const [start, end] = [`'{{filters.${key}.start}}'`, `'{{filters.${key}.end}}'`];
  const before = `strftime('%Y-%m-%dT%H:%M:%S', 2 * julianday(${start}) - julianday(${end}))`;
  return `(${column} >= ${before} AND ${column} < ${start})`;
}

/** The column holds one of the chosen values. With none chosen, every row passes. */
export const matches = (column: string, key: string): string =>
  `('{{filters.${key}}}' = '' OR ${column} IN ({{filters.${key}.list}}))`;
