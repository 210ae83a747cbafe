/**
 * Supplies canned answers for the MCP integrations screen, keyed by channel name, and the clicks
 * that bring the screen into each of its states. Small factories build complete records and spread
 * the given facts last, so that a caller names only what differs. The answer sets build on each
 * other: few is the base, and panel and none spread it and replace some channels. Each look pairs
 * such a set with an optional act, which gets the page and finds buttons by their exact names. A
 * label that changes on the screen has to change here too.
 */
const server = (id, facts) => ({
  id,
  enabled: true,
  transport: 'stdio',
  command: '',
  arguments: [],
  environmentVariables: {},
  endpointUrl: null,
  oauthClientId: null,
  oauthScopes: [],
  allowedTools: [],
  allowedEnvironments: [],
  durableTasksEnabled: false,
  ...facts,
});
/**
 * The serverId ties a status to its server record. With no facts at all, as for "off", it means a
 * server that is not connected and has no error to show.
 */
const status = (serverId, facts) => ({
  serverId,
  connected: false,
  transport: 'stdio',
  authorization: 'not-required',
  grantedScopes: [],
  missingScopes: [],
  expiresAt: null,
  error: null,
  capabilities: { tasks: false, taskTools: false, elicitation: false },
  ...facts,
});
const servers = [
  server('notes', { name: 'Team notes', command: 'npx -y @example/notes-server --folder notes' }),
  server('broken', { name: 'Warehouse', command: 'warehouse-mcp --stock' }),
  server('travel', {
    name: 'Travel desk',
    transport: 'streamable-http',
    endpointUrl: 'https://tools.travel.example.com/mcp',
    oauthClientId: 'orvane',
    oauthScopes: ['trips.read', 'trips.book'],
  }),
  server('off', { name: 'Old tool', command: 'old-tool', enabled: false }),
];
/**
 * The ids match those in servers, one status for each. Together they cover a working server, one
 * that failed to start, one that still lacks both scopes it asks for, and one at rest.
 */
const statuses = [
  status('notes', {
    connected: true,
    capabilities: { tasks: true, taskTools: true, elicitation: true },
  }),
  status('broken', {
    error: 'The program could not be started: warehouse-mcp was not found on this computer.',
  }),
  status('travel', {
    authorization: 'disconnected',
    missingScopes: ['trips.read', 'trips.book'],
  }),
  status('off'),
];
/**
 * The 13 tools all belong to "notes" and are named by the numbers 0 to 12, so the other servers
 * have none. The package counts as manageable but not installed, the state in which the editor has
 * something to install.
 */
const few = {
  'integrations:list': () => [],
  'integrations:connector-provenance-list': () => [],
  'integrations:categories:list': () => [],
  'connectors:usages': () => ({}),
  'dataSources:list': () => [],
  'mcp:list': () => servers,
  'mcp:statuses': () => statuses,
  'mcp:tools': () => Array.from({ length: 13 }, (_, index) => ({ serverId: 'notes', name: index })),
  'mcp:elicitations': () => [],
  'mcp:durableTasks': () => [],
  'mcp:packageStatus': () => ({
    manageable: true,
    packageName: '@example/notes-server',
    installed: false,
    installCommand: 'npm install --global --no-fund --no-audit @example/notes-server',
  }),
};
/**
 * The "ability-" prefix of the id marks a server as one of the built-in abilities, whatever its
 * command is.
 */
const abilities = [
  server('ability-memory', {
    name: 'Memory',
    command: 'npx -y @modelcontextprotocol/server-memory',
  }),
  server('ability-folder', { name: 'A folder of yours', command: 'npx -y files' }),
];
/**
 * With a null message the row falls back to the text of the status, as it does for T2.
 */
const task = (id, state, message) => ({
  id,
  toolName: 'plan_route',
  status: state,
  statusMessage: message,
  updatedAt: '2027-03-04T08:00:00.000Z',
});
const ownServer = (facts) => ({
  enabled: false,
  running: false,
  port: 42110,
  endpoint: 'http://127.0.0.1:42110/mcp',
  token: null,
  exposed: [],
  exposeKnowledge: false,
  error: null,
  candidates: [],
  ...facts,
});
/**
 * Shows three different cases: W is exposed, A could be but is not, and X is itself disabled. The
 * token is 47 characters long: 4 of prefix, 10 times 4, and 3 at the end.
 */
const ownServerOn = ownServer({
  enabled: true,
  running: true,
  token: `qxm_${'aB3-'.repeat(10)}xyz`,
  exposed: [{ kind: 'workflow', id: 'W' }],
  candidates: [
    { kind: 'app', id: 'A', name: 'Expenses', toolName: 'app_expenses', enabled: true },
    {
      kind: 'workflow',
      id: 'W',
      name: 'Weekly report',
      toolName: 'workflow_weekly_report',
      enabled: true,
    },
    {
      kind: 'workflow',
      id: 'X',
      name: 'Old import',
      toolName: 'workflow_old_import',
      enabled: false,
    },
  ],
});
const panel = {
  ...few,
  'mcp:list': () => [...servers, ...abilities],
  'mcp:statuses': () => [
    ...statuses,
    status('ability-memory', { connected: true }),
    status('ability-folder', {
      error: 'The program "npx" was not found. Install it, or enter its full path.',
    }),
  ],
  'mcp:serverStatus': () => ownServer(),
};
/**
 * Has one field of each of four kinds: text, number, choice and yes-no. Only the city is required,
 * and the number starts at 2.
 */
const question = {
  id: 'Q',
  serverId: 'notes',
  serverName: 'Team notes',
  toolName: 'plan_route',
  status: 'pending',
  message: 'Where should the trip begin, and who comes along?',
  requestedSchema: {
    required: ['city'],
    properties: {
      city: { type: 'string', title: 'City' },
      people: { type: 'integer', title: 'Travellers', default: 2 },
      seat: { type: 'string', title: 'Seat', enum: ['window', 'aisle'] },
      food: { type: 'boolean', title: 'With breakfast' },
    },
  },
  createdAt: '2027-03-04T08:00:00.000Z',
};
const none = { ...few, 'mcp:list': () => [], 'mcp:statuses': () => [] };
/**
 * Returns a function of the page, so that it can serve as an act directly. The exact match keeps
 * longer labels out, and the first match is taken where several buttons share a name.
 */
const open = (name) => (page) => page.getByRole('button', { name, exact: true }).first().click();

export const address = '/integrations?kind=mcp';

export const looks = {
  servers: { answers: few },
  none: {
    answers: { ...none, 'dataSources:list': () => [{ id: 'D', name: 'D', engine: 'sqlite' }] },
  },
  editor: { answers: few, act: open('Team notes') },
  remote: {
    answers: few,
    act: async (page) => {
      await open('Travel desk')(page);
    },
  },
  computer: { answers: panel, act: open('On this computer') },
  requests: {
    answers: {
      ...panel,
      'mcp:elicitations': () => [question],
      'mcp:durableTasks': () => [
        task('T1', 'working', 'Comparing 214 routes'),
        task('T2', 'completed', null),
      ],
    },
    act: open('On this computer'),
  },
  offered: {
    answers: { ...panel, 'mcp:serverStatus': () => ownServerOn },
    act: open('On this computer'),
  },
  missing: {
    answers: few,
    // Saves an editor in which nothing was filled in. The order matters, because the save button
    // belongs to the editor that the first click opens.
    act: async (page) => {
      await open('Connect your own tool')(page);
      await open('Save server')(page);
    },
  },
};
