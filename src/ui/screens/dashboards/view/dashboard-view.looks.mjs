/**
 * Describes the states in which the dashboard page is to be looked at, each with the answers its
 * channels give and, where needed, the steps to take on the page. One sample dashboard serves as
 * the base, and most looks replace a part of it. Widget ids tie the pieces together: the same id
 * picks the result of a query or its refusal.
 */
const source = { sourceType: 'internal', connectorId: 'tasks', operation: 'list', parameters: {} };
const query = { metricFields: [], dimensionFields: [], filters: [], sort: [], limit: 50 };

/**
 * The last argument is spread at the end, so it can replace a default: the table passes sectionId
 * 'b' to leave section 'a'.
 */
const widget = (id, type, title, [w, h], more = {}) => ({
  id,
  type,
  title,
  sectionId: 'a',
  layout: { x: 0, y: 0, w, h },
  dataSource: source,
  query,
  displayOptions: {},
  ...more,
});

const dashboard = {
  id: 'd1',
  name: 'Support this week',
  description: 'What waits, who works on it, and how long people wait for an answer',
  refreshInterval: 60,
  globalFilters: [
    {
      id: 'f1',
      key: 'team',
      label: 'Team',
      controlType: 'select',
      options: [{ value: 'north', label: 'North' }],
    },
    { id: 'f2', key: 'period', label: 'Period', controlType: 'date_range', defaultValue: '30d' },
    { id: 'f3', key: 'status', label: 'Status', controlType: 'multi_select', options: [] },
    { id: 'f4', key: 'text', label: 'Customer', controlType: 'text_search' },
  ],
  sections: [
    { id: 'a', title: 'Overview', description: 'The figures that matter' },
    { id: 'b', title: 'Details' },
  ],
  widgets: [
    widget('open', 'kpi', 'Open tickets', [3, 2], {
      displayOptions: {
        thresholds: [
          { operator: 'greater_than', value: 100, statusVariant: 'danger', badgeLabel: 'Too many' },
        ],
      },
    }),
    widget('revenue', 'kpi', 'Revenue', [3, 2], {
      displayOptions: { valueFormatting: { type: 'currency', decimals: 0 } },
    }),
    widget('failed', 'kpi', 'Answer time', [3, 2]),
    widget('slow', 'kpi', 'Backlog', [3, 2]),
    widget('months', 'bar_chart', 'Tickets by month', [6, 4], { subtitle: 'Since January' }),
    widget('missing', 'line_chart', 'Orders', [6, 4]),
    widget('list', 'table', 'Latest tickets', [12, 5], { sectionId: 'b' }),
  ],
  isDrillThroughTarget: false,
  parentDashboards: [],
  subDashboards: [],
};

/**
 * The value 128 of the open tickets lies above the threshold of 100, so that figure meets the
 * condition for “Too many”.
 */
const scalar = (value) => ({ type: 'scalar', value, metrics: [], sparklineSeries: [] });
/**
 * Every seventh row, from the first on, has a subject with markup and an ampersand, which must
 * appear as plain text. The hours jump about within 0 to 89, so sorting by them shows: row 2 has
 * 74, row 3 has 111 % 90 = 21.
 */
const rows = Array.from({ length: 50 }, (_, index) => ({
  id: `T-${1000 + index}`,
  subject: index % 7 ? 'The invoice has the wrong address' : 'R&D cannot log in <img src=x>',
  customer: ['Ada', 'Grace Hopper and partners, Amsterdam', 'Linus'][index % 3],
  hours: (index * 37) % 90,
}));

/**
 * By widget id. An Error is thrown as a failed query, a promise that never resolves keeps its
 * widget loading, and anything else is the data. The table gets 50 rows of 300, as many as the
 * limit of the query.
 */
const results = {
  open: scalar(128),
  revenue: scalar(1284400),
  failed: new Error('The ticket system did not answer within 30 seconds. Try again later.'),
  slow: new Promise(() => undefined),
  missing: Object.assign(
    new Error('This widget reads from the ‘Shop’ connector, which is not installed.'),
    { code: 'DASHBOARD_CONNECTOR_MISSING' },
  ),
  months: {
    type: 'series',
    dimensions: ['month'],
    metrics: ['tickets', 'solved'],
    rows: ['2027-01', '2027-02', '2027-03', '2027-04'].map((month, index) => ({
      month,
      tickets: 1200 + index * 341,
      solved: 1100 + index * 300,
    })),
  },
  list: {
    type: 'records',
    columns: Object.keys(rows[0]),
    rows,
    totalRows: 300,
    sourceRowLimit: 300,
  },
};

/**
 * The code is what sets such a refusal apart from an ordinary failure.
 */
const notAllowed = (deed) =>
  Object.assign(new Error(`This Marketplace widget wants to ${deed}.`), {
    code: 'DASHBOARD_SOURCE_NOT_ALLOWED',
  });
/**
 * Only these widgets are refused; the others fall through to their usual results.
 */
const refused = {
  open: notAllowed('read the file “/home/ada/Documents/sales.db”'),
  revenue: notAllowed('call “refund order” of “Shop” at each refresh'),
  months: notAllowed("read Orvane's own database, with your conversations and settings"),
};

/**
 * Request ids carry a counter after the widget id, so “open:3” is cut to “open” before the lookup.
 */
const answer = ({ requestId = '' }) => {
  const result = results[requestId.replace(/:\d+$/, '')];
  if (result instanceof Error) throw result;
  return result;
};
const full = { 'dashboards:get': () => dashboard, 'dashboards:queryData': answer };

export const address = '/dashboards/d1';

export const looks = {
  content: { answers: full },
  asks: {
    answers: {
      ...full,
      'dashboards:queryData'(request) {
        // Thrown before the normal answer is looked up, so a refusal wins over the data that the
        // same widget has in results.
        const refusal = refused[(request.requestId ?? '').replace(/:\d+$/, '')];
        if (refusal) throw refusal;
        return answer(request);
      },
    },
  },
  expanded: {
    answers: full,
    // The pointer goes over the widget first, as its buttons may show only then.
    act: async (page) => {
      await page.getByText('Tickets by month').hover();
      await page.getByLabel('Expand widget').first().click();
    },
  },
  scrolled: {
    answers: {
      ...full,
      'dashboards:get': () => ({
        ...dashboard,
        parentDashboards: [{ id: 'p', name: 'All regions' }],
      }),
    },
    // Scrolls down to the second section and then on with the wheel, so that the filters above the
    // widgets leave the view. Only then does the header offer its Filters button, which the last
    // step needs.
    act: async (page) => {
      await page.getByRole('heading', { name: 'Details' }).scrollIntoViewIfNeeded();
      await page.mouse.move(700, 500);
      await page.mouse.wheel(0, 900);
      await page.getByRole('button', { name: 'Filters' }).click();
    },
  },
  form: {
    answers: {
      ...full,
      'dashboards:get': () => ({ ...dashboard, filterLayout: 'search_grid', filterMode: 'manual' }),
    },
  },
  empty: {
    answers: { 'dashboards:get': () => ({ ...dashboard, widgets: [], globalFilters: [] }) },
  },
  missing: { answers: { 'dashboards:get': () => null } },
};
