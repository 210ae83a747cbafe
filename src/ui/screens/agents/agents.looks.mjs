/**
 * Describes the states in which the agents page can be looked at. Builders turn an index into an
 * agent, its stats row and its errors, and withAgents bundles them into answers keyed by channel
 * name. Each entry of looks pairs such answers with an optional act, which brings the opened page
 * into its state by clicking and typing. Spreads come first in the answers, so a channel named
 * after them replaces the shared answer.
 */
const SERVICES = [
  ['OPENAI', 'https://api.openai.com/v1', ['gpt-4o-mini', 'o3-mini']],
  ['ANTHROPIC', 'https://api.anthropic.com/v1', ['claude-3-5-sonnet-latest']],
  ['OLLAMA', 'http://localhost:11434', ['llama3.1:8b', 'qwen2.5-coder:7b', 'nomic-embed-text']],
  [
    'OPENROUTER',
    'https://openrouter.ai/api/v1',
    [
      'meta-llama/Meta-Llama-3.1-405B-Instruct-Turbo-with-a-long-name',
      ...Array.from({ length: 40 }, (_, index) => `vendor-${index}/model-${index}b`),
    ],
  ],
  ['CUSTOM', 'https://models.internal.example.test:8443/gateway/team-north/v1', ['gpt-4o-mini']],
  ['GEMINI', 'https://generativelanguage.googleapis.com/v1beta', ['gemini-2.5-flash']],
  ['CUSTOM', 'http://localhost:1234/v1', []],
];
const GRANTS = [
  { capability: 'general', status: 'verified', detail: '' },
  { capability: 'coding', status: 'verified', detail: '' },
  { capability: 'reasoning', status: 'failed', detail: '', failedChecks: [] },
  { capability: 'vision', status: 'declared', detail: '' },
];
const policy = {
  approvalMode: 'auto',
  toolScope: 'all',
  customTools: '',
  commandPolicy: 'safe',
  commandAllowlist: '',
  protectedPaths: '.env\n.env.*\n*.pem\n*.key\nsecrets/**\n.git/**',
};

const agent = (index) => {
  // The seven services repeat, so agent 8 is an ANTHROPIC one again (8 % 7 = 1), while its id PV8
  // stays unique.
  const [providerName, baseUrl, models] = SERVICES[index % SERVICES.length];
  // A service without an entry here yields undefined, which below means the OpenAI-compatible
  // protocol with an Authorization header. The three with an entry get neither header nor prefix.
  const protocol = {
    OLLAMA: 'OLLAMA_NATIVE',
    ANTHROPIC: 'ANTHROPIC',
    GEMINI: 'GEMINI',
  }[providerName];
  // The index decides the special cases: agent 0 is active, agent 1 is rate limited for 95 seconds
  // from when it is built, and agents 0, 3, 6 and so on carry a capability profile. At most two
  // models are classified, the first for general and coding, the second for coding. A service
  // without models gets a null model and no classifications.
  return {
    id: `PV${index}`,
    providerName,
    apiProtocol: protocol ?? 'OPENAI_COMPATIBLE',
    baseUrl,
    chatPath: '/chat/completions',
    modelsPath: '/models',
    extraHeaders: [],
    allowInsecureTls: false,
    hasApiKey: !['OLLAMA', 'CUSTOM'].includes(providerName),
    apiKeyHeader: protocol ? null : 'Authorization',
    apiKeyPrefix: protocol ? null : 'Bearer',
    model: models[0] ?? null,
    models,
    requestsPerMinute: null,
    tokensPerMinute: null,
    rateLimitMaxWaitMinutes: null,
    customRequestTemplate: null,
    customResponseTextPath: null,
    active: index === 0,
    purposes: [],
    declaredEmbeddingModel: false,
    modelClassifications: Object.fromEntries(
      models.slice(0, 2).map((model, each) => [model, each ? ['coding'] : ['general', 'coding']]),
    ),
    rateLimitedUntil: index === 1 ? Date.now() + 95_000 : null,
    agenticPolicy: policy,
    capabilityProfile: index % 3 === 0 ? { capabilities: GRANTS } : null,
  };
};
/**
 * Newest first, each entry an hour older than the one before. Even entries are network failures
 * and odd ones a refused key, so taking two and slicing off the first leaves just the refusal.
 */
const errors = (id, count) =>
  Array.from({ length: count }, (_, index) => ({
    providerId: id,
    providerName: 'OPENAI',
    op: 'ai:chat',
    message:
      index % 2
        ? 'OPENAI error 401: {"error":{"message":"Incorrect API key provided."}}'
        : 'fetch failed: getaddrinfo ENOTFOUND api.example.test [api.example.test]',
    at: new Date(Date.UTC(2027, 2, 5, 13) - index * 3_600_000).toISOString(),
  }));
/**
 * Input and output add up to the total: 910,400 + 120,300 = 1,030,700 for index 0, and twice that
 * for index 1. Indexes 0, 4, 8 and so on count 35 errors but list 12, so more were counted than
 * can be shown.
 */
const row = ({ id, providerName, baseUrl, active }, index) => ({
  id,
  providerName,
  baseUrl,
  active,
  runs: index ? 37 * index : 12480,
  tokensInput: 910_400 * (index + 1),
  tokensOutput: 120_300 * (index + 1),
  tokensTotal: 1_030_700 * (index + 1),
  rateLimits: index === 1 ? 4 : 0,
  errors: index % 4 === 0 ? 35 : 0,
  recentErrors: index % 4 === 0 ? errors(id, 12) : [],
});

/**
 * The agents are built once and shared by the list and the stats, which keeps their ids in step.
 * The totals are constants and do not follow the count. In a connection test PV0 fails with a 401
 * and the others succeed.
 */
const withAgents = (count) => {
  const agents = Array.from({ length: count }, (_, index) => agent(index));
  return {
    'provider:list': () => agents,
    'agent:stats': () => ({
      providers: agents.map(row),
      totals: { runs: 48_210, tokensTotal: 12_480_000, errors: 175, rateLimits: 4 },
    }),
    'provider:test': ({ id }) => ({
      ok: id !== 'PV0',
      message: id === 'PV0' ? 'OPENAI responded 401' : 'Connected to ANTHROPIC',
      latencyMs: 231,
      suggestions:
        id === 'PV0'
          ? [
              'Check the API key, header name, and value prefix. It is usually Authorization with Bearer.',
            ]
          : undefined,
      diagnostics: [
        { label: 'Protocol', value: 'OPENAI_COMPATIBLE', status: 'ok' },
        { label: 'Models probe', value: '401 Unauthorized', status: 'warn' },
      ],
    }),
    'provider:testDraft': () => ({
      ok: true,
      message: 'Connected to OPENAI',
      latencyMs: 231,
      models: ['gpt-4o-mini', 'gpt-4.1', 'o4-mini'],
      diagnostics: [{ label: 'Models probe', value: '200 OK', status: 'ok' }],
    }),
  };
};
/**
 * The stats are replaced because withAgents(0) would still report 48,210 runs.
 */
const none = {
  ...withAgents(0),
  'agent:stats': () => ({
    providers: [],
    totals: { runs: 0, tokensTotal: 0, errors: 0, rateLimits: 0 },
  }),
};
/** The service did not let the key in, and nothing else has happened yet. */
const refused = {
  ...withAgents(1),
  'agent:stats': () => ({
    providers: [{ ...row(agent(0), 1), runs: 0, rateLimits: 0, errors: 1, tokensTotal: 0 }].map(
      (each) => ({
        ...each,
        tokensInput: 0,
        tokensOutput: 0,
        recentErrors: errors('PV0', 2).slice(1),
      }),
    ),
    totals: { runs: 0, tokensTotal: 0, errors: 1, rateLimits: 0 },
  }),
};
/**
 * Returns a function, so the error is thrown when the channel is asked and not while the looks are
 * being put together.
 */
const fail = (message) => () => {
  throw new Error(message);
};
/**
 * Several cards can have a button of the same name, and the first one in the document is taken.
 */
const button = (page, name) => page.getByRole('button', { name, exact: true }).first();
/**
 * Waits for the search field, because remote types right after this without choosing a field
 * itself.
 */
const services = async (page) => {
  await button(page, 'Add agent').click();
  await page.getByText('Remote Agent', { exact: true }).click();
  await page.getByPlaceholder('Search services…').waitFor();
};
const remote = async (page) => {
  await services(page);
  await page.keyboard.type('openai');
  await page.keyboard.press('Enter');
};
/**
 * Gives back an act, so the tab's name can be filled in where the look is declared.
 */
const tab = (name) => async (page) => {
  await remote(page);
  await page.getByRole('tab', { name }).click();
};

export const address = '/agents';

export const looks = {
  few: { answers: withAgents(3) },
  full: { answers: withAgents(200) },
  'first-one': { answers: { ...withAgents(1), 'agent:stats': none['agent:stats'] } },
  'key-refused': { answers: refused },
  empty: { answers: none },
  loading: { answers: { 'provider:list': () => new Promise(() => {}) } },
  failed: {
    answers: { 'provider:list': fail('The database is locked. Close other programs that use it.') },
  },
  tested: {
    answers: withAgents(3),
    // The pause gives the test's answer time to show before the tick. Ollama is there to be ticked
    // because it is the third of the three agents.
    act: async (page) => {
      await button(page, 'Test').click();
      await page.waitForTimeout(200);
      await page.getByRole('checkbox', { name: 'Select Ollama' }).click();
    },
  },
  'stats-failed': {
    answers: { ...withAgents(3), 'agent:stats': fail('The metrics cannot be read.') },
  },
  managed: {
    answers: {
      ...none,
      'session:status': () => ({ signedIn: true }),
      'session:organization': () => ({ inOrganization: true, organizationName: 'North Team' }),
    },
  },
  menu: {
    answers: withAgents(3),
    // nth counts from zero, so this opens the menu of the second card.
    act: (page) => page.locator('qx-agent-card').nth(1).click({ button: 'right' }),
  },
  types: { answers: none, act: (page) => button(page, 'Add agent').click() },
  services: { answers: none, act: services },
  remote: { answers: none, act: remote },
  'draft-tested': {
    answers: none,
    // The successful draft test comes from withAgents(0), which none spreads.
    act: async (page) => {
      await remote(page);
      await button(page, 'Test connection').click();
    },
  },
  custom: {
    answers: none,
    act: async (page) => {
      await remote(page);
      await page.getByRole('combobox', { name: 'Protocol' }).click();
      await page.getByRole('option', { name: /Custom/ }).click();
      await page.locator('qx-custom-protocol').scrollIntoViewIfNeeded();
    },
  },
  access: { answers: none, act: tab('Headers & Models') },
  limits: { answers: none, act: tab('Rate Limits') },
  policy: { answers: none, act: tab('Agent Policy') },
  refused: {
    answers: none,
    // No key is typed and the Base URL is emptied, so the save is tried with an incomplete draft.
    act: async (page) => {
      await remote(page);
      await page.getByLabel('Base URL').fill('');
      await button(page, 'Save Agent').click();
    },
  },
  classify: {
    answers: withAgents(3),
    // The last step needs a first card that has gpt-4o-mini, as agent 0 does.
    act: async (page) => {
      await page.locator('qx-agent-card').first().click({ button: 'right' });
      await page.getByRole('menuitem', { name: 'Edit' }).click();
      await page.getByRole('tab', { name: 'Model Classification' }).click();
      await page.getByRole('button', { name: 'Edit classification for gpt-4o-mini' }).click();
    },
  },
  local: {
    answers: {
      ...none,
      'ollama:checkHealth': () => ({ reachable: false, isLocalTarget: true }),
    },
    act: async (page) => {
      await button(page, 'Add agent').click();
      await page.getByText('Local Agent (Ollama)').click();
    },
  },
  errors: {
    answers: withAgents(3),
    // The name holds more than this phrase, hence the pattern. Of three agents just agent 0 has
    // errors, so one button matches; a Playwright click refuses several matches.
    act: (page) => page.getByRole('button', { name: /Click to open error history/ }).click(),
  },
  guide: { answers: none, act: (page) => button(page, 'Setup Guide').click() },
  'default-policy': { answers: none, act: (page) => button(page, 'Default Policy').click() },
};
