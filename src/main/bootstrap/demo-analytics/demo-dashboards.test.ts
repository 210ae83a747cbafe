/*
 * Installs the sample dashboards in a temporary database and asks for the data of their widgets,
 * first with the default filter values and then with one choice of each filter that reads its
 * options by SQL. The API connectors are pointed at services started for the run, which are shared
 * by all cases, while the install is repeated before each one.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest';

import type { DashboardDefinition, DashboardWidget } from '#shared/dashboards/definition';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import { valueText } from '#shared/dashboards/record-value';

import { type PublicServices, startPublicServices } from '../../../../tests/peers/public-services';
import { dashboardService } from '../../dashboards/dashboard-service';
import { stopComputing } from '../../dashboards/queries/query-thread';
import { closeAllSessions } from '../../data-sources/session-pool';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { apiIntegrationService } from '../../integrations/api-integration-service';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { installDemoAnalytics } from './demo-analytics';
import { demoConnectors } from './demo-connectors';
import { demoDashboards } from './demo-dashboards';

const folder = useTemporaryDatabase();
useWorkerPrograms(folder, {
  dashboards: './dashboards/entry.ts',
  'demo-data': './demo-data/entry.ts',
  sqlite: './sqlite/entry.ts',
});
let services: PublicServices;
beforeAll(async () => {
  services = await startPublicServices();
});
afterAll(() => services.stop());
beforeEach(async () => {
  await installDemoAnalytics();
  const { baseUrl } = services;
  // Comes after the install, so that the connectors written last carry the base URL of the
  // services started above.
  for (const connector of demoConnectors()) apiIntegrationService.upsert({ ...connector, baseUrl });
});
afterEach(async () => {
  stopComputing();
  await closeAllSessions();
});

/**
 * These types have no data to show, so an empty answer would say nothing about them.
 */
const DATALESS: readonly string[] = ['action_bar', 'markdown'];
/** The widgets that show nothing, or a failure, each with the reason. */
async function emptyWidgets(
  { widgets }: DashboardDefinition,
  globalFilterValues: Readonly<Record<string, unknown>>,
): Promise<string[]> {
  const query = ({ dataSource, query, type }: DashboardWidget) =>
    dashboardService.queryData(dataSource, query, type, { globalFilterValues });
  const asked = widgets.filter(({ type }) => !DATALESS.includes(type));
  // Waits for all answers, so one failure doesn't hide the others. The answers keep the order of
  // `asked`, which lets the position lead back to the widget.
  const answers = await Promise.allSettled(asked.map(query));
  return answers.flatMap((answer, position) => {
    const id = asked[position]?.id ?? '';
    if (answer.status === 'rejected') return `${id}: ${String(answer.reason)}`;
    return isEmpty(answer.value) ? `${id}: empty` : [];
  });
}

/**
 * A scalar is empty if its value or one of its metrics is null. A 0 is data.
 */
const isEmpty = (result: WidgetQueryResult): boolean =>
  result.type === 'scalar'
    ? [result.value, ...result.metrics.map(({ value }) => value)].includes(null)
    : result.rows.length === 0;

// The definitions are built while tests are collected, before the hooks run, so building them
// can't depend on the installed data.
it.each(demoDashboards().map((dashboard) => [dashboard.name, dashboard] as const))(
  '%s shows data in every widget, as it opens and for each of its choices',
  async (_, dashboard) => {
    expect(dashboardService.get(dashboard.id)).toMatchObject({ name: dashboard.name });
    const filters = dashboard.globalFilters;
    const opened = Object.fromEntries(filters.map(({ key, defaultValue }) => [key, defaultValue]));
    expect(await emptyWidgets(dashboard, opened)).toEqual([]);

    for (const { key, dataSource, optionValueField = '' } of filters) {
      if (dataSource?.sourceType !== 'sql') continue;
      const options = await dashboardService.queryData(dataSource, {}, 'table');
      const values =
        options.type === 'records' ? options.rows.map((row) => row[optionValueField]) : [];
      // An empty option would mean that nothing is chosen, and `matches` would let every row pass.
      expect(values.map(valueText)).not.toContain('');
      const chosen = { ...opened, [key]: values.at(-1) };
      // Failures are never accepted here, empty widgets to a degree: of 15 widgets, up to 7 may be
      // empty.
      const empty = await emptyWidgets(dashboard, chosen);
      const failed = empty.filter((widget) => !widget.endsWith(': empty'));
      expect(failed, `${key}: ${valueText(chosen[key])}`).toEqual([]);
      // The data is another each day: on some, a small region has won no deal. A choice that finds
      // nothing would leave most of them empty.
      expect(empty.length, empty.join(', ')).toBeLessThan(dashboard.widgets.length / 2);
    }
  },
);
