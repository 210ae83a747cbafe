/*
 * Checks a dashboard's way from unchecked input to use: normalization completes and trims what it
 * is given, validation reports what is still missing, and the last two tests follow clicks to
 * their targets and parameters. The helpers wrap bare widgets in a dashboard, so the cases for
 * layouts, data sources and drill-through pass through normalization first. Expected defaults are
 * written out here, so changing one in the code fails a test.
 */
import { expect, test } from 'vitest';

import { resolveActionValue } from '#shared/dashboards/action-value';
import { drillThroughTargetIds } from '#shared/dashboards/drill-through';
import { createDefaultDashboard, createDefaultWidget } from '#shared/dashboards/new-dashboard';
import { normalizeDashboard } from '#shared/dashboards/normalize-dashboard';
import { validateDashboard } from '#shared/dashboards/validate-dashboard';
import { WIDGET_TYPE_CATALOGUE } from '#shared/dashboards/widget-types';

const withWidgets = (...widgets: unknown[]) => normalizeDashboard({ name: 'D', widgets });
const widget = (fields: unknown) => withWidgets(fields).widgets[0]!;

test('anything becomes a complete definition', () => {
  expect(normalizeDashboard('x')).toMatchObject({
    name: 'New Dashboard',
    sections: [{ title: 'Overview', description: 'Key metrics and trends' }],
  });
  // Bad values fall back one by one: "MANUAL" is not the lower-case "manual" and becomes "live",
  // while the tags 3 and null drop out between "a" and "b". `toEqual` ignores undefined keys but
  // no others, so `required` and `parentDashboards` must not come through with a value.
  expect(
    normalizeDashboard({
      id: '',
      tags: ['a', 3, null, 'b'],
      filterMode: 'MANUAL',
      showInDashboardList: 'yes',
      parentDashboards: [],
      globalFilters: [{ key: 'region', required: true }],
      widgets: [null],
    }),
  ).toEqual({
    id: expect.stringMatching(/^dash-\d+$/),
    schemaVersion: 1,
    name: 'Untitled Dashboard',
    description: '',
    category: 'General',
    tags: ['a', 'b'],
    refreshInterval: 0,
    filterLayout: 'bar',
    filterMode: 'live',
    globalFilters: [
      { id: 'filter-0', key: 'region', label: 'Filter 1', controlType: 'select', options: [] },
    ],
    sections: [
      { id: 'sec-default', title: 'Overview', description: '', collapsed: false, order: 0 },
    ],
    widgets: [
      {
        id: expect.stringMatching(/^widget-\d+-0$/),
        type: 'kpi',
        title: 'Widget 1',
        subtitle: '',
        layout: { x: 0, y: 0, w: 3, h: 2, minW: 2, minH: 1, maxW: 12, maxH: 6 },
        dataSource: {
          sourceType: 'internal',
          connectorId: 'tasks',
          operation: 'list',
          parameters: {},
        },
        query: {
          metricFields: [{ field: 'id', aggregation: 'count' }],
          calculatedFormulas: [],
          dimensionFields: [],
          filters: [],
          sort: [],
          limit: 50,
          offset: 0,
        },
        displayOptions: {},
        actions: [],
        filterBindings: [],
      },
    ],
    createdAt: expect.stringMatching(/Z$/),
    updatedAt: expect.stringMatching(/Z$/),
  });
});

test('a new dashboard with every type of widget is valid and stays as it is', () => {
  // Validation allows 50 widgets, so this also needs the catalogue to stay within that number.
  const dashboard = {
    ...createDefaultDashboard('Mine'),
    widgets: WIDGET_TYPE_CATALOGUE.map(({ type }) => createDefaultWidget(type)),
    showInDashboardList: false,
  };
  const { valid, sanitized } = validateDashboard(dashboard);
  expect(valid).toBe(true);
  expect(sanitized).toMatchObject(dashboard);
  // A second pass after a trip through JSON changes nothing: ids and times are kept, not made
  // anew.
  expect(normalizeDashboard(JSON.parse(JSON.stringify(sanitized)))).toEqual(sanitized);
});

// A layout may change the limits of its type, but only within the grid: `maxW` 40 becomes 12,
// `minW` 0 becomes 1. The size is fitted between them, so a gauge of width 12 shrinks to 6. Where
// they contradict each other the minimum wins: `minW` 8 against 6 gives width 8.
test.each([
  ['gauge', { w: 12 }, { w: 6, h: 3, minW: 2, minH: 2, maxW: 6, maxH: 8 }],
  ['gauge', { minW: 8 }, { w: 8, minW: 8, maxW: 6 }],
  ['kpi', { minW: 0, maxW: 40, x: -3 }, { x: 0, w: 3, minW: 1, maxW: 12 }],
  ['kpi', { maxH: 1, minH: 4 }, { h: 4, minH: 4, maxH: 4 }],
  ['table', { w: 1, h: '9', y: 70 }, { w: 4, h: 5, y: 70 }],
  ['new_kind', null, { w: 4, h: 3, maxH: 12 }],
])('a %s widget with the layout %j', (type, layout, expected) => {
  expect(widget({ type, layout }).layout).toMatchObject(expected);
});

test('a data source keeps what it can use', () => {
  // Column names go by position, so 1 and null become texts; dropping them would shift "b" to
  // another cell.
  expect(
    widget({
      dataSource: {
        sourceType: 'json',
        connectorName: ' Sheets ',
        jsonMode: '',
        sheetColumns: [1, null, 'b'],
        recordShape: 'rows',
        requestHeaders: [],
        secret: 'x',
      },
    }).dataSource,
  ).toEqual({
    sourceType: 'json',
    connectorId: 'tasks',
    connectorName: 'Sheets',
    operation: 'list',
    parameters: {},
    sheetColumns: ['1', '', 'b'],
  });
});

const source = (fields: object) => ({ name: 'D', widgets: [{ title: 'W', dataSource: fields }] });

// Blank text counts as missing, and widget numbers in messages begin at 1. `jsonPath` only points
// into the JSON, so it cannot stand in for a source.
test.each([
  [{ name: '  ' }, ['Dashboard name is required.']],
  [
    { name: 'D', widgets: Array(51).fill({ title: 'W' }) },
    ['A dashboard cannot contain more than 50 widgets for performance reasons.'],
  ],
  [{ name: 'D', widgets: [{ title: 'W' }, { title: ' ' }] }, ['Widget #2 must have a title.']],
  [
    source({ sourceType: 'sql', sqlQuery: ' ' }),
    ['Widget "W" has SQL source type but is missing a SQL query.'],
  ],
  [
    source({ sourceType: 'json', jsonPath: 'data' }),
    ['Widget "W" has JSON source type but is missing a URL, raw JSON, or file path.'],
  ],
  [source({ sourceType: 'json', requestUrl: 'https://a.test' }), []],
  [source({ connectorId: '' }), ['Widget "W" is missing a connector source.']],
])('validation of %j', (definition, errors) => {
  expect(validateDashboard(definition)).toMatchObject({ valid: errors.length === 0, errors });
});

test('a dashboard leads to the others that its clicks open', () => {
  const to = (targetDashboardId?: string, more = {}) => ({
    targetType: 'drill_through',
    targetDashboardId,
    ...more,
  });
  // Only "b" and "c" remain: `to()` has no target, "a" is the dashboard itself, the second "b" is
  // a repeat and "d" leads back. The null column and the malformed lists of the third widget must
  // be passed over without throwing.
  const { widgets } = withWidgets(
    {
      displayOptions: { actions: [to('b'), to()], tableColumns: [null, { actionConfig: to('c') }] },
    },
    { actions: [to('a'), to('b'), to('d', { isReturnLink: true }), { targetType: 'open_app' }] },
    { displayOptions: { actions: {}, tableColumns: 'none' } },
  );
  expect(drillThroughTargetIds({ ...createDefaultDashboard(), id: 'a', widgets })).toEqual([
    'b',
    'c',
  ]);
});

// A template that is a single expression keeps the type of its value, so 7 stays a number and the
// region a list. Within longer text the list is written as "N,S" and a missing value as nothing.
test.each<[unknown, unknown]>([
  ['{{ row.Assignee }}', 7],
  [' row.assignee ', 7],
  ['filter.region', ['N', 'S']],
  ['{{ filters.region }}', undefined],
  ['/tasks/{{row.assignee}}?x={{ row.none.deep }}&r={{filter.region}}', '/tasks/7?x=&r=N,S'],
  ['row of {{', 'row of {{'],
  [5, 5],
  ['', ''],
])('the parameter %j resolves to %j', (template, expected) => {
  const context = { row: { assignee: 7 }, filter: { region: ['N', 'S'] } };
  expect(resolveActionValue(template, context)).toEqual(expected);
});
