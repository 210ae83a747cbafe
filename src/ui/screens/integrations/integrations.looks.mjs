/**
 * Describes the states in which the connectors page can be looked at, each as a set of fake
 * answers by channel and, where needed, an act that clicks or types its way there. Small factories
 * build connectors, endpoints, databases and usages from an index alone, so the same look gets the
 * same data each time. withConnectors bundles them into answers for a chosen number of connectors
 * and databases, and single looks override a channel or add one.
 */
const SERVICES = [
  ['Stripe', 'Payments', 'https://api.stripe.com/v1', 'bearer', 'Charges, refunds and invoices.'],
  ['GitHub', 'Development', 'https://api.github.com', 'oauth2', 'Issues and pull requests.'],
  ['Weather', 'General', 'https://api.open-meteo.com/v1', 'none', ''],
  [
    'Warehouse and returns of all partners in the north, with customs declarations',
    'Logistics',
    'https://gateway.internal.example.test:8443/warehouse/returns/v3',
    'api-key',
    'What is on which shelf, what came back and why, and what customs still wants to know about it before it may leave the country again.',
  ],
  ['Customer records', 'Sales', 'https://crm.example.test/api', 'basic', 'Customers and orders.'],
  ['Google Calendar', 'Office', 'https://www.googleapis.com/calendar/v3', 'oauth2', 'Events.'],
];
/**
 * Runs in step with the names and paths in endpoint: index 2 gives PUT, 'Replace an order' and
 * '/orders/{orderId}'.
 */
const METHODS = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'];

/**
 * Only the first endpoint of a connector carries a header and a parameter, and only the POST ones
 * have a body. The names repeat after five, so index 5 is 'List orders' again.
 */
const endpoint = (index) => ({
  id: `endpoint-${index + 1}`,
  name: ['List orders', 'Create an order', 'Replace an order', 'Change a line', 'Cancel'][
    index % 5
  ],
  method: METHODS[index % 5],
  path: ['/orders', '/orders', '/orders/{orderId}', '/orders/{orderId}/lines/:line', '/o/{id}'][
    index % 5
  ],
  description: '',
  headers: index ? [] : [{ key: 'Accept', value: 'application/json' }],
  params: index ? [] : [{ key: 'limit', value: '50', description: 'At most 100.' }],
  bodyTemplate: index % 5 === 1 ? '{\n  "customer": "{{ input.params.customer }}"\n}' : '',
});

/**
 * Varies by index what the list and editor must cope with. The services repeat after six, so API6
 * becomes 'Stripe 6' to keep names apart; from index 40 on categories get a number as well, as in
 * 'Sales 6' for API40. Every seventh connector is off, beginning with API4, and the endpoints
 * number from 1 to 61: API0 has 1, API1 has 6 and API12 has 61.
 */
const api = (index) => {
  const [name, category, baseUrl, authType, description] = SERVICES[index % SERVICES.length];
  return {
    id: `API${index}`,
    name: index < SERVICES.length ? name : `${name} ${index}`,
    category: index < 40 ? category : `${category} ${index % 17}`,
    description,
    baseUrl,
    enabled: index % 7 !== 4,
    authType,
    authHeader: authType === 'bearer' ? 'Authorization' : null,
    authQueryParam: authType === 'api-key' && index > 5 ? 'key' : null,
    authValue: null,
    hasCredential: authType !== 'none' && authType !== 'oauth2',
    headers: [],
    sourceType: 'openapi',
    sourceUri: null,
    allowInsecureTls: false,
    endpoints: Array.from({ length: 1 + ((index * 5) % 61) }, (_, each) => endpoint(each)),
    createdAt: '2027-03-04T08:00:00.000Z',
    updatedAt: '2027-03-04T08:00:00.000Z',
  };
};
/**
 * Only API1, the GitHub connector, is connected. It still lacks one of its two scopes, so that
 * look shows a sign-in that works but is incomplete.
 */
const signIn = ({ id }) => ({
  integrationId: id,
  state: id === 'API1' ? 'connected' : 'disconnected',
  configured: true,
  config: {
    authorizationUrl: 'https://github.com/login/oauth/authorize',
    tokenUrl: 'https://github.com/login/oauth/access_token',
    revocationUrl: null,
    clientId: 'Iv1.8a61f9b3a7aba766',
    hasClientSecret: true,
    scopes: ['repo', 'read:org'],
    extraAuthorizationParams: {},
  },
  expiresAt: '2027-03-05T18:00:00.000Z',
  grantedScopes: ['repo'],
  missingScopes: ['read:org'],
  hasRefreshToken: true,
  lastRefreshAt: '2027-03-05T10:00:00.000Z',
  reconnectRequired: false,
  error: null,
});
/**
 * The entries differ in shape on purpose of their engine: sqlite has a file path in place of a
 * host, and the mssql one names no port.
 */
const DATABASES = [
  { name: 'Shop', engine: 'postgres', host: 'db.example.test', port: 5432, database: 'shop' },
  { name: 'Old ledger', engine: 'sqlite', filePath: '/home/ada/Documents/ledger.sqlite' },
  { name: 'Reports', engine: 'mssql', host: 'reports.example.test', database: 'weekly' },
];
/**
 * Engine and password follow a cycle of three, read-only one of two, so DB0 and DB3 are both
 * 'Shop' but only DB0 is read-only.
 */
const database = (index) => ({
  ...DATABASES[index % 3],
  id: `DB${index}`,
  hasPassword: index % 3 === 0,
  readOnly: index % 2 === 0,
  createdAt: '2027-03-04T08:00:00.000Z',
  updatedAt: '2027-03-04T08:00:00.000Z',
});
/**
 * Indexes 0, 1 and 2 give one workflow, one dashboard and one app.
 */
const usage = (index) => ({
  kind: ['workflow', 'dashboard', 'app'][index % 3],
  id: `W${index}`,
  name: ['Send invoices every Monday', 'Sales', 'Returns desk'][index % 3],
  route: `/workflows/W${index}/edit`,
});
/**
 * Only the first category is the default one.
 */
const categories = ['Imported APIs', 'Payments', 'Development', 'Logistics', 'Sales'].map(
  (name, index) => ({ id: `C${index}`, name, isDefault: index === 0, createdAt: '' }),
);
/**
 * The data is built when a channel is asked, not when the looks are defined, so the thousand
 * connectors of 'full' cost nothing until that look is opened. Of the databases, only DB0 passes
 * its test. The three usages of API0 are what the button 'Used by 3' in the look 'used' counts.
 */
const withConnectors = (apis, databases) => ({
  'integrations:list': () => Array.from({ length: apis }, (_, index) => api(index)),
  'integrations:oauth-status': signIn,
  'integrations:connector-provenance-list': () => [],
  'integrations:categories:list': () => categories,
  'mcp:list': () => [],
  'mcp:statuses': () => [],
  'mcp:elicitations': () => [],
  'dataSources:list': () => Array.from({ length: databases }, (_, index) => database(index)),
  'dataSources:test': ({ id }) =>
    id === 'DB0'
      ? { ok: true, serverVersion: 'PostgreSQL 17.2', latencyMs: 12 }
      : { ok: false, error: 'connect ECONNREFUSED 10.0.0.4:1433', latencyMs: 3 },
  'connectors:usages': ({ kind }) =>
    kind === 'api' ? { API0: [0, 1, 2].map(usage) } : { DB0: [usage(0)] },
  'connectors:usage': ({ id }) => (id === 'API0' ? [0, 1, 2].map(usage) : []),
});
const few = withConnectors(6, 3);
/**
 * Returns an act and does not click yet. The exact match keeps 'Stripe' from also finding a longer
 * name such as 'Stripe 6'.
 */
const open = (name) => (page) => page.getByRole('button', { name, exact: true }).first().click();
/**
 * Tabs exist only once a connector is open, so first has to finish before the tab is looked for.
 */
const tab = (name, first) => async (page) => {
  await first(page);
  await page.getByRole('tab', { name }).click();
};

export const address = '/integrations';

/**
 * An entry without an act shows the page as it loads. 'loading' holds the list back with a promise
 * that never settles.
 */
export const looks = {
  few: { answers: few },
  full: { answers: withConnectors(1000, 40) },
  empty: { answers: withConnectors(0, 0) },
  'no-databases': { answers: withConnectors(2, 0) },
  loading: { answers: { 'integrations:list': () => new Promise(() => {}) } },
  failed: {
    answers: {
      ...few,
      'integrations:list': () => {
        // Stands after the spread of few, so it replaces only the list; the other channels still
        // answer.
        throw new Error('Busy.');
      },
    },
  },
  add: { answers: few, act: open('Add connector') },
  nothing: {
    answers: few,
    // No service name contains this word, so the search finds nothing.
    act: (page) => page.getByLabel('Search connectors').fill('zebra'),
  },
  tested: {
    answers: few,
    // Shop is DB0 and Reports is DB2, so one look shows both a passed and a refused test.
    act: async (page) => {
      await page.getByRole('tab', { name: 'Databases' }).click();
      await page.getByRole('button', { name: 'Test Shop' }).click();
      await page.getByRole('button', { name: 'Test Reports' }).click();
    },
  },
  used: { answers: few, act: open('Used by 3') },
  new: {
    answers: few,
    act: async (page) => {
      await open('Add connector')(page);
      await page.getByRole('menuitem', { name: 'API or web service' }).click();
    },
  },
  basics: { answers: few, act: open('Stripe') },
  token: { answers: few, act: tab('Authentication', open('Stripe')) },
  oauth: { answers: few, act: tab('Authentication', open('GitHub')) },
  endpoints: {
    answers: {
      ...few,
      'integrations:test-endpoint': () => ({
        ok: true,
        status: 200,
        statusText: 'OK',
        durationMs: 183,
        url: 'https://api.github.com/orders?limit=50',
        bodyPreview: '{"orders":[{"id":1,"total":12.5},{"id":2,"total":80}]}',
        bodyTruncated: false,
        bodyBytes: 54,
        headers: [{ name: 'content-type', value: 'application/json' }],
      }),
    },
    // GitHub has six endpoints and the sixth is named 'List orders' again, so the first of two
    // matching buttons is taken.
    act: async (page) => {
      await tab('Endpoints', open('GitHub'))(page);
      await page.getByRole('button', { name: 'Test List orders' }).first().click();
    },
  },
  import: {
    answers: few,
    act: async (page) => {
      await tab('Endpoints', open('GitHub'))(page);
      await page.getByRole('button', { name: 'Import from spec' }).click();
    },
  },
};
