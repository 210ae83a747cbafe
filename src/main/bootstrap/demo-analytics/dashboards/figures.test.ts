/*
 * Checks dashboard figures by running the widgets' own SQL and query settings against the SQLite
 * file of the installed demo. For each case, `shown` replaces the rows of one table, then asks the
 * dashboard service for one widget's data as a dashboard would. The expected values can therefore
 * be worked out by hand from the few rows of the case.
 */
import { DatabaseSync } from 'node:sqlite';

import { afterEach, beforeEach, expect, it } from 'vitest';

import type { DashboardDefinition } from '#shared/dashboards/definition';

import { dashboardService } from '../../../dashboards/dashboard-service';
import { useDashboards } from '../../../dashboards/dashboards.fixture';
import { databaseSourceService } from '../../../data-sources/database-source-service';
import { closeAllSessions } from '../../../data-sources/session-pool';
import { installDemoAnalytics } from '../demo-analytics';
import { DEMO_DB_CONNECTION_ID } from '../demo-dashboard-kit/sources';
import { logsDashboard } from './app-logs';
import { financeDashboard } from './finance';
import { salesCrmDashboard } from './sales-crm';

useDashboards({ 'demo-data': './demo-data/entry.ts' });
// `void` drops the installer's result, since vitest would run a function returned from here as a
// clean-up.
beforeEach(async () => void (await installDemoAnalytics()));
afterEach(closeAllSessions);

const MARCH = { 'period.from': '2025-03-01', 'period.to': '2025-03-31' };
const DAY = { 'period.start': '2025-03-10T00:00:00', 'period.end': '2025-03-10T23:59:59' };

/** What a widget shows when its table holds these rows alone. */
async function shown(
  { widgets }: DashboardDefinition,
  widgetId: string,
  table: string,
  rows: readonly Readonly<Record<string, string | number>>[],
  globalFilterValues: Readonly<Record<string, unknown>>,
): Promise<unknown[]> {
  const file = databaseSourceService.get(DEMO_DB_CONNECTION_ID)?.filePath ?? '';
  const db = new DatabaseSync(file);
  // The sample rows have to go first, or they would count in the figures. With no rows to insert,
  // the table stays empty, which the case of 0 lines relies on.
  db.exec(`DELETE FROM ${table}`);
  for (const row of rows) {
    const marks = Object.keys(row).map(() => '?');
    db.prepare(`INSERT INTO ${table} (${Object.keys(row).join()}) VALUES (${marks.join()})`).run(
      ...Object.values(row),
    );
  }
  db.close();

  const widget = widgets.find(({ id }) => id === widgetId);
  if (!widget) throw new Error(`There is no widget ${widgetId}.`);
  const { dataSource, query, type } = widget;
  const result = await dashboardService.queryData(dataSource, query, type, { globalFilterValues });
  // A card gives its metrics in the order of the query, so a compared card reads as value, then
  // previous.
  return result.type === 'scalar'
    ? result.metrics.map(({ value }) => value)
    : result.rows.map((row) => Object.values(row));
}

const booked = (txn_date: string, type: string, amount_sar: number) => ({
  txn_date,
  type,
  amount_sar,
});

it.each([
  ['fin-income', [150, 80]],
  ['fin-expense', [30, null]],
  ['fin-net', [120, 80]],
  ['fin-margin', [80, 100]],
])('%s compares March with the 31 days before it', async (id, expected) => {
  // March has 31 days, so the period before runs from 29 January to 28 February. The two amounts
  // of 1000 lie one day outside on either side and would show up at once. Net is 150 - 30 = 120
  // and margin 100 * 120 / 150 = 80; without expenses before, that sum is NULL.
  const transactions = [
    booked('2025-01-28', 'Income', 1000),
    booked('2025-01-29', 'Income', 80),
    booked('2025-03-01', 'Income', 100),
    booked('2025-03-01', 'Expense', 30),
    booked('2025-03-31', 'Income', 50),
    booked('2025-04-01', 'Income', 1000),
  ];
  expect(await shown(financeDashboard(), id, 'finance_transactions', transactions, MARCH)).toEqual(
    expected,
  );
});

it('counts a lost deal in each stage that it reached', async () => {
  // The lost deal reached rank 3 and counts in the first three stages, the won one in all five.
  // The last deal starts at the first moment after March and must not count.
  const deals = [
    { created_at: '2025-03-05T09:00:00', stage: 'Closed Lost', furthest_stage_rank: 3 },
    { created_at: '2025-03-31T23:00:00', stage: 'Closed Won', furthest_stage_rank: 5 },
    { created_at: '2025-04-01T00:00:00', stage: 'Closed Won', furthest_stage_rank: 5 },
  ];
  expect(await shown(salesCrmDashboard(), 'crm-funnel', 'crm_deals', deals, MARCH)).toEqual([
    ['Lead', 2],
    ['Qualified', 2],
    ['Proposal', 2],
    ['Negotiation', 1],
    ['Closed Won', 1],
  ]);
});

/**
 * Latencies run from 1 up to the count, so a percentile equals its rank. Only the first line is an
 * error: 1 in 200 is 0.5 percent, and filtering by INFO leaves 199 lines without one.
 */
const lines = (count: number) =>
  Array.from({ length: count }, (_, index) => ({
    ts: '2025-03-10T12:00:00',
    level: index === 0 ? 'ERROR' : 'INFO',
    latency_ms: index + 1,
  }));

it.each([
  ['log-p95', 200, {}, 190],
  ['log-p95', 1, {}, 1],
  ['log-error-rate', 200, {}, 0.5],
  ['log-error-rate', 200, { level: 'INFO' }, 0],
  ['log-error-rate', 0, {}, null],
])('%s of %i lines, filtered by %o, is %s', async (id, count, filters, expected) => {
  const chosen = { ...DAY, ...filters };
  expect(await shown(logsDashboard(), id, 'app_logs', lines(count), chosen)).toEqual([expected]);
});
