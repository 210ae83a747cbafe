/** Every type of widget with data that is uneven, long, odd or missing. */
const source = { sourceType: 'internal', connectorId: 'tasks', operation: 'list', parameters: {} };
/**
 * Shared by all widgets. The answers below are chosen by the widget's id alone, so nothing here
 * changes what they contain.
 */
const query = { metricFields: [], dimensionFields: [], filters: [], sort: [], limit: 50 };

/**
 * Six months that cross the turn of a year.
 */
const months = ['2026-09', '2026-10', '2026-11', '2026-12', '2027-01', '2027-02'];
/**
 * Markup used as a name. Where it is drawn as text, the tag can be read in full; where it is taken
 * as HTML, an alert opens.
 */
const hostile = '<img src=x onerror=alert(1)>';
/**
 * Makes one row for each name and calls value with the index of the row and of the metric. For
 * "Revenue and costs", row 1 and column 1 give 42,000 + 9,000 - 21,000 + 8,000 = 38,000 in costs.
 * No names give no rows, as "Nothing yet" needs. Fields in more are spread last and replace those
 * above.
 */
const series = (dimension, names, metrics, value, more = {}) => ({
  type: 'series',
  dimensions: [dimension],
  metrics,
  rows: names.map((name, row) => ({
    [dimension]: name,
    ...Object.fromEntries(metrics.map((metric, column) => [metric, value(row, column)])),
  })),
  ...more,
});
/**
 * The sparkline is empty unless more brings one, which works because it is spread last.
 */
const scalar = (value, metrics = [], more = {}) => ({
  type: 'scalar',
  value,
  metrics,
  sparklineSeries: [],
  ...more,
});
const metric = (key, label, value) => ({ key, label, value });

const currency = { valueFormatting: { type: 'currency', decimals: 0 } };
const days = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri'];
const hours = ['08', '09', '10', '11', '12', '13', '14', '15', '16', '17'];
/**
 * Ten hours by five days make 50 cells. The values look scattered but are the same on every run,
 * from 0 to 28: x = 3 and y = 1 give 34 % 29 = 5. The metadata lists both axes in their order.
 */
const heatmap = {
  type: 'series',
  dimensions: ['hour', 'day'],
  metrics: ['value'],
  rows: hours.flatMap((hour, x) =>
    days.map((day, y) => ({ hour, day, value: (x * 7 + y * 13) % 29 })),
  ),
  metadata: { xValues: hours, yValues: days },
};
/**
 * A full name, one joined by a dot, a single word and nobody: the avatars get two letters, two,
 * one and "?".
 */
const people = ['Ada Lovelace', 'grace.hopper', 'Linus', ''];
/**
 * The lists have lengths of 5 and 4, and every seventh subject is the long one with markup, so the
 * fields combine in many ways. At 15 rows a page, 47 records fill three pages and leave 2 for a
 * fourth. The done values lie between 0 and 1, so the table takes them as ratios and shows 0.25 as
 * 25 percent. Prices are text on purpose of the currency column, which has to read them. The times
 * step back just under two hours from a fixed day.
 */
const records = Array.from({ length: 47 }, (_, index) => ({
  id: `T-${1000 + index}`,
  subject: index % 7 ? 'The invoice has the wrong address' : `R&D cannot log in ${hostile}`,
  status: ['Done', 'in_progress', 'Blocked', 'open', 'Draft'][index % 5],
  owner: people[index % 4],
  done: [0.25, 1, 0.6, 0][index % 4],
  price: String((index * 37) % 900),
  createdAt: new Date(Date.UTC(2027, 0, 1) - index * 7_000_000).toISOString(),
}));

/**
 * One action for each way to act on a record: a button in the row and a click on the row itself.
 */
const actions = [
  { id: 'a1', trigger: 'on_row_button', label: 'Approve', targetType: 'view_payload' },
  { id: 'a2', trigger: 'on_row_click', label: 'Open', targetType: 'view_payload' },
];
/**
 * The gauge that uses this stands at 84, so it falls short of its target of 90.
 */
const target = { gaugeTarget: 90, valueFormatting: { type: 'percent', decimals: 0 } };

/** Type, title, columns and rows, display options, result. */
const charts = [
  [
    'line_chart',
    'Revenue and costs',
    [6, 4],
    currency,
    series('month', months, ['revenue', 'costs'], (row, column) =>
      row === 3 && column ? null : 42_000 + row * 9000 - column * 21_000 + (row % 2) * 8000,
    ),
  ],
  [
    'area_chart',
    'Visits',
    [6, 4],
    {},
    series('month', months, ['visits'], (row) => 900 + ((row * 431) % 700)),
  ],
  [
    'bar_chart',
    'Tickets by status',
    [6, 4],
    { chartStacked: true },
    series(
      'month',
      months,
      ['Open', 'In progress', 'Done', 'Blocked'],
      (row, column) => 4 + ((row * 5 + column * 7) % 13),
    ),
  ],
  [
    'bar_chart',
    'Revenue by customer',
    [6, 4],
    { ...currency, chartHorizontal: true },
    series(
      'customer',
      [hostile, 'Grace Hopper and partners, Amsterdam', 'Linus', 'Ada'],
      ['revenue'],
      (row) => 90_000 / (row + 1),
    ),
  ],
  [
    'pie_donut',
    'Customers by country',
    [4, 4],
    {},
    series(
      'country',
      ['NL', 'DE', 'FR', 'BE', hostile, 'IT', 'ES', 'PT', 'SE', 'NO'],
      ['count'],
      (row) => 100 - row * 9,
    ),
  ],
  [
    'combo_chart',
    'Orders and margin',
    [8, 4],
    {},
    series('month', months, ['orders', 'margin'], (row, column) =>
      column ? 12.5 + row : 3000 + row * 410,
    ),
  ],
  [
    'funnel',
    'Sales funnel',
    [4, 4],
    {},
    series('stage', ['Visitors', 'Leads', 'Offers', 'Won'], ['count'], (row) =>
      Math.round(2400 / 3 ** row),
    ),
  ],
  ['heatmap', 'Tickets by hour', [8, 4], {}, heatmap],
  ['gauge', 'Answered in time', [3, 3], target, scalar(84)],
  ['gauge', 'Load', [3, 3], {}, scalar(250)],
  [
    'bar_chart',
    'Result by month',
    [6, 3],
    {},
    series('month', months, ['result'], (row) => (row - 2) * 120),
  ],
  ['line_chart', 'Nothing yet', [6, 3], {}, series('month', [], ['visits'], () => 0)],
];

/**
 * The order matters: looks.records starts at index 6, the table. An entry put before it shifts
 * that start. The first figure is 128 after 110 with lower being better, and is also above its
 * threshold of 100. The table claims 300 records but carries 47, so it has to say that some are
 * not loaded.
 */
const figures = [
  [
    'kpi',
    'Open tickets',
    [3, 2],
    {
      kpiComparisonValueField: 'before',
      kpiLowerIsBetter: true,
      kpiShowSparkline: true,
      icon: 'ticket',
      thresholds: [
        { operator: 'greater_than', value: 100, statusVariant: 'danger', badgeLabel: 'Too many' },
      ],
    },
    scalar(128, [metric('before', 'Before', 110)], { sparklineSeries: [3, 9, 4, 12, 8, 15] }),
  ],
  [
    'kpi',
    'Revenue',
    [3, 2],
    { ...currency, kpiComparisonValueField: 'before' },
    scalar(1_284_400, [metric('before', 'Before', 990_000)]),
  ],
  ['progress', 'Yearly goal', [3, 2], {}, scalar(62.4)],
  ['kpi', 'Answer time', [3, 2], { valueFormatting: { type: 'duration' } }, scalar(5400)],
  [
    'kpi_grid',
    'Support this week',
    [6, 2],
    {},
    scalar(1, [
      metric('a', 'New tickets', 1284),
      metric('b', 'Solved', 1180),
      metric('c', 'Answered within an hour', 932),
      metric('d', 'Reopened', 12),
      metric('e', 'Waiting', 104),
    ]),
  ],
  [
    'status_distribution',
    'Orders by status',
    [6, 2],
    {},
    series(
      'status',
      ['done', 'in_progress', 'blocked', 'open'],
      ['count'],
      (row) => [120, 41, 6, 18][row],
    ),
  ],
  [
    'table',
    'Latest tickets',
    [12, 6],
    {
      actions,
      tableColumns: [
        { key: 'id', type: 'code' },
        { key: 'subject' },
        { key: 'status', type: 'status_badge' },
        { key: 'owner', type: 'user_avatar' },
        { key: 'done', type: 'progress_bar' },
        { key: 'price', type: 'currency', align: 'right' },
        { key: 'createdAt', type: 'date_time' },
      ],
    },
    {
      type: 'records',
      columns: Object.keys(records[0]),
      rows: records,
      totalRows: 300,
      page: 1,
      pageSize: 47,
    },
  ],
  [
    'list',
    'Activity',
    [6, 4],
    { actions },
    { type: 'records', columns: ['subject', 'status'], rows: records, totalRows: 47 },
  ],
  [
    'timeline',
    'Events',
    [6, 4],
    {},
    { type: 'records', columns: ['subject', 'status'], rows: records, totalRows: 47 },
  ],
  [
    'markdown',
    'Notes',
    [6, 3],
    {
      markdownContent:
        '### How to read this\nNumbers are **live**. See [the guide](https://example.org).\n\n- Open: `status = open`\n- Done: the last 30 days',
    },
  ],
  [
    'action_bar',
    'Actions',
    [6, 1],
    {
      actions: [
        { trigger: 'on_click', label: 'New ticket', variant: 'primary' },
        { trigger: 'on_click', label: 'Export', variant: 'secondary' },
        { trigger: 'on_click', label: 'Approve', variant: 'success' },
        { trigger: 'on_click', label: 'Delete', variant: 'danger' },
        { trigger: 'on_click', label: 'More', variant: 'ghost' },
      ],
    },
  ],
];

/**
 * Builds the answers to both calls from one list, so that they agree: the dashboard names its
 * widgets "w0", "w1" and so on by position, and the query takes the digits after the "w" to find
 * the entry again. "w3" leads to the fifth element of entries[3]. An id of another form gives NaN
 * as the index and thus undefined, and so do the notes and the action bar, which have no fifth
 * element.
 */
const answersFor = (entries) => ({
  'dashboards:get': () => ({
    id: 'd1',
    name: 'All widgets',
    description: '',
    refreshInterval: 0,
    globalFilters: [],
    sections: [{ id: 'a', title: 'Overview', hideHeader: true }],
    widgets: entries.map(([type, title, [w, h], displayOptions], index) => ({
      id: `w${index}`,
      type,
      title,
      sectionId: 'a',
      layout: { x: 0, y: index, w, h },
      dataSource: source,
      query,
      displayOptions,
    })),
    isDrillThroughTarget: false,
    parentDashboards: [],
    subDashboards: [],
  }),
  'dashboards:queryData': ({ requestId = '' }) =>
    entries[Number(/^w(\d+)/.exec(requestId)?.[1])]?.[4],
});

/**
 * Ends in the id that the dashboard above answers with.
 */
export const address = '/dashboards/d1';

/**
 * Each look has its own set of answers. The slices show the later widgets without the ones before
 * them, from the funnel and from the table on; their ids are counted anew from "w0".
 */
export const looks = {
  charts: { answers: answersFor(charts) },
  more: {
    answers: answersFor(charts.slice(6)),
  },
  figures: { answers: answersFor(figures) },
  records: { answers: answersFor(figures.slice(6)) },
  hover: {
    answers: answersFor(charts),
    // Works on the full list of charts, because the position below is counted over all that are on
    // the page.
    act: async (page) => {
      // nth counts from 0, so this is the fourth svg found inside the charts.
      await page.locator('qx-chart svg').nth(3).hover();
      // Leaves time for what the hover brings up to be drawn.
      await page.waitForTimeout(300);
    },
  },
};
