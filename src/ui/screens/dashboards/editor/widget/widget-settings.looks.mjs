/**
 * Feeds the dashboard editor with canned data and drives it into a chosen state of the widget
 * settings or of the wizard that adds a widget. Each entry of looks joins an answers table, keyed
 * by channel name, with an act function that clicks through the page by its visible labels. The
 * page at address has to be open before act runs, as act does not go there itself. The titles and
 * names in the data are also what the clicks look for, so a change to one needs a change to the
 * other.
 */
const source = {
  sourceType: 'sql',
  connectorId: '',
  operation: 'query',
  parameters: {},
  connectionId: 'orvane.database.db1',
  sqlQuery:
    "SELECT region, ordered_at, amount, status\nFROM orders\nWHERE region IN ({{filters.region.list}})\n  AND ordered_at >= '{{filters.period.from}}'",
};
const query = {
  metricFields: [
    { field: 'amount', aggregation: 'sum', alias: 'Revenue' },
    { field: 'id', aggregation: 'count', alias: 'Orders' },
  ],
  dimensionFields: [{ field: 'ordered_at', dateBucket: 'month' }],
  filters: [
    { field: 'status', operator: 'not_equals', value: 'cancelled' },
    { field: 'region', operator: 'in', isDynamic: true, dynamicFilterKey: 'region' },
  ],
  sort: [],
  limit: 50,
};

/**
 * The widgets share one source and one query object, so an edit to either shows in all three.
 */
const widget = (id, type, title, displayOptions = {}) => ({
  id,
  type,
  title,
  subtitle: 'Without cancelled orders',
  sectionId: 'a',
  dataSource: source,
  query,
  displayOptions,
  filterBindings: [{ globalFilterKey: 'period', targetFieldKey: 'ordered_at' }],
});

const dashboard = {
  id: 'd1',
  name: 'Sales',
  globalFilters: [
    { key: 'region', label: 'Region', controlType: 'multi_select' },
    { key: 'period', label: 'Period', controlType: 'date_range' },
  ],
  sections: [
    { id: 'a', title: 'Overview' },
    { id: 'b', title: 'Details' },
  ],
  widgets: [
    widget('revenue', 'kpi', 'Revenue', {
      valueFormatting: { type: 'currency', decimals: 0, currencyCode: 'EUR' },
      thresholds: [
        { operator: 'less_than', value: 50000, statusVariant: 'danger', badgeLabel: 'Too low' },
        { operator: 'between', value: 50000, valueSecondary: 80000, statusVariant: 'warning' },
      ],
      alert: { enabled: true, channels: ['desktop', 'slack'] },
    }),
    widget('months', 'bar_chart', 'Revenue by month'),
    widget('orders', 'table', 'Latest orders', {
      tableColumns: [
        { key: 'region', label: 'Region', type: 'text' },
        { key: 'amount', label: 'Amount', type: 'currency' },
      ],
      actions: [
        { id: 'a1', trigger: 'on_row_click', targetType: 'view_payload' },
        {
          id: 'a2',
          trigger: 'on_row_button',
          targetType: 'drill_through',
          label: 'Customer',
          targetDashboardId: 'd2',
          drillParameters: { customer: '{{ row.customer }}' },
        },
      ],
    }),
  ],
  parentDashboards: [],
  subDashboards: [],
};

const field = (key, dataType, sampleValue) => ({ key, label: key, dataType, sampleValue });
const fields = [
  field('id', 'number', 10233),
  field('ordered_at', 'date', '2027-01-02T09:14:00Z'),
  field('region', 'string', 'Northern Europe and the Baltic states'),
  field('customer', 'object', { name: 'Grace Hopper', since: 2019 }),
  field('amount', 'number', 129.9),
  field('status', 'string', 'shipped'),
];

const endpoints = [
  {
    id: 'list-orders',
    name: 'List orders',
    method: 'GET',
    path: '/stores/{store}/orders',
    params: [
      { key: 'order_status', value: '', description: 'Only orders with this status' },
      { key: 'since', value: '' },
    ],
  },
  { id: 'add-order', name: 'Add an order', method: 'POST', path: '/orders' },
];

/**
 * Each key stands for one request, and its function gives the same reply whatever was asked for:
 * 'dashboards:get' returns d1 for any id. The value 81250 lies above both thresholds of the
 * Revenue widget, less than 50000 and 50000 to 80000, so neither applies to it.
 */
const answers = {
  'dashboards:get': () => dashboard,
  'dashboards:list': () => [
    { id: 'd1', name: 'Sales' },
    { id: 'd2', name: 'One customer' },
  ],
  'dashboards:discoverSchema': () => ({ fields }),
  'dashboards:queryData': () => ({
    type: 'scalar',
    value: 81250,
    metrics: [],
    sparklineSeries: [],
  }),
  'dataSources:list': () => [
    { id: 'db1', name: 'Shop', engine: 'postgres' },
    { id: 'db2', name: 'Warehouse', engine: 'mysql' },
  ],
  'dataSources:introspect': () =>
    ['customers', 'orders', 'order_items', 'products'].map((table) => ({
      schema: 'public',
      table,
      columns: [],
    })),
  'integrations:list': () => [{ id: 'api1', name: 'Shop API', endpoints }],
  'workflow:list': () => [{ id: 'w1', name: 'Send an invoice' }],
};

const settings = (title, tab) => ({
  answers,
  act: async (page) => {
    // The exact match matters, since 'Revenue' would otherwise also find the tile 'Revenue by
    // month'.
    const tile = page.getByRole('group', { name: title, exact: true }).first();
    await tile.hover();
    await tile.getByRole('button', { name: 'Widget settings' }).click();
    // The tabs are looked for once the settings show their title field. Without a tab they stay on
    // the one they open with.
    await page.getByLabel('Widget Title').waitFor();
    if (tab) await page.getByRole('tab', { name: tab }).click();
  },
});

/**
 * Entries in more replace those of answers with the same key, and the others stay.
 */
const wizard = (act, more = {}) => ({
  answers: { ...answers, ...more },
  act: async (page) => {
    await page.getByRole('button', { name: 'Add Widget' }).first().click();
    await page.getByText('Choose Data Source').waitFor();
    await act(page);
  },
});

export const address = '/dashboards/d1/edit';

export const looks = {
  general: settings('Revenue by month'),
  data: settings('Revenue by month', 'Data'),
  query: settings('Revenue by month', 'Query'),
  kpi: settings('Revenue', 'Display'),
  table: settings('Latest orders', 'Display'),
  actions: settings('Latest orders', 'Actions'),
  api: wizard(() => undefined),
  sql: wizard(async (page) => {
    await page.getByRole('button', { name: 'SQL Query' }).click();
    // Two databases are listed, and the wizard preselects a database only when it is the sole one,
    // so this one has to be chosen by hand before 'Browse tables' appears.
    await page.getByText('Select a database…').click();
    await page.getByRole('option', { name: 'Shop' }).click();
    await page.getByText('Browse tables').click();
  }),
  noSource: wizard(() => undefined, { 'integrations:list': () => [] }),
  fields: wizard((page) => page.getByText('Next').click()),
  types: wizard(async (page) => {
    await page.getByText('Next').click();
    // Waits for the second step, so that the next click moves on from there and not from the first
    // step again.
    await page.getByText('Recommended Visual').waitFor();
    await page.getByText('Next').click();
  }),
};
