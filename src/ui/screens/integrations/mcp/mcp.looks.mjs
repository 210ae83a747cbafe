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
const few = {
  'integrations:list': () => [],
  'integrations:connector-provenance-list': () => [],
  'integrations:categories:list': () => [],
  'connectors:usages': () => ({}),
  'dataSources:list': () => [],
  'mcp:list': () => servers,
  'mcp:statuses': () => statuses,
  'mcp:tools': () => Array.from({ length: 13 }, (_, index) => ({ serverId: 'notes', name: index })),
  'mcp:packageStatus': () => ({
    manageable: true,
    packageName: '@example/notes-server',
    installed: false,
    installCommand: 'npm install --global --no-fund --no-audit @example/notes-server',
  }),
};
const none = { ...few, 'mcp:list': () => [], 'mcp:statuses': () => [] };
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
  missing: {
    answers: few,
    act: async (page) => {
      await open('Connect your own tool')(page);
      await open('Save server')(page);
    },
  },
};
