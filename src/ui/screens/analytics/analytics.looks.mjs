/**
 * Supplies invented data and page actions that bring the analytics screen into several states.
 * Each look pairs answers, keyed by IPC channel, with an optional act that hovers, clicks or
 * scrolls once the page is there. Most looks share the full answers, two use the empty ones, and
 * one makes a single channel fail. The builders derive their values from an index, so a look
 * repeats from run to run except for the task dates, which count back from now.
 */
const DAY = 86_400_000;
const STATUSES = [
  'COMPLETED',
  'COMPLETED',
  'FAILED',
  'COMPLETED',
  'EXECUTING',
  'BLOCKED',
  'QUEUED',
];
const NAMES = [
  'Sort the invoices of March',
  'Build the landing page, with the new colours and a form that asks for an address and a name',
  'Fetch the exchange rates',
];
/**
 * The shift by index >> 4 moves the cycle of states on by one after every 16 tasks: task 16 takes
 * place 17 % 7 = 3 instead of 2. Run times go from 40 to 360 seconds, by index % 9.
 */
const task = (index) => {
  // Tasks lie 0.07 days apart, about 1 hour and 41 minutes, so 400 of them reach back almost 28
  // days.
  const created = Date.now() - index * 0.07 * DAY;
  return {
    id: `TASK-${index}`,
    name: NAMES[index % NAMES.length],
    status: STATUSES[(index + (index >> 4)) % STATUSES.length],
    createdAt: new Date(created).toISOString(),
    updatedAt: new Date(created).toISOString(),
    startedAt: new Date(created).toISOString(),
    completedAt: new Date(created + 40_000 * (1 + (index % 9))).toISOString(),
    errorMessage: null,
    input: null,
  };
};

const configuration = {
  mode: 'observe',
  outputReservationTokens: 2000,
  pricingRules: [
    {
      id: 'P1',
      providerId: 'PV1',
      providerName: 'OPENAI',
      modelPattern: 'gpt-4.1*',
      inputUsdPerMillionTokens: 2,
      outputUsdPerMillionTokens: 8,
    },
  ],
  budgets: [
    {
      id: 'B1',
      scopeType: 'workspace',
      scopeId: 'local',
      scopeName: 'Local workspace',
      monthlyLimitUsd: 50,
      warningPercent: 0.8,
      enabled: true,
    },
  ],
  qualityTargets: {
    minimumSuccessRate: 0.9,
    minimumBuildSuccessRate: 0.9,
    maximumRetryRate: 0.15,
  },
};
const SCOPES = ['workspace', 'project', 'workflow', 'app', 'provider', 'model'];
/**
 * Rates are null at 2, 5, 8 and so on, which with six scopes hits the workflow and model rows. The
 * long name comes at 3, 8, 13, and unpriced calls at 1, 5, 9. The cost falls with the index, from
 * 31.20 at 0 to 7.80 at 3.
 */
const row = (index) => ({
  scopeType: SCOPES[index % SCOPES.length],
  scopeId: `S${index}`,
  scopeName: index % 5 === 3 ? NAMES[1] : `${SCOPES[index % SCOPES.length]} ${index}`,
  calls: 4210 - index * 61,
  inputTokens: 9_102_441 - index * 100_000,
  outputTokens: 81_233,
  estimatedCostUsd: 31.2041 / (index + 1),
  unpricedCalls: index % 4 === 1 ? 12 : 0,
  successRate: index % 3 === 2 ? null : 0.93,
  retryRate: index % 3 === 2 ? null : 0.04,
});
/**
 * Meant for map over three states, since each list here has three entries. The utilization fits
 * the limit of 50 from the configuration: 12.5 is 0.25, 43.1234 is about 0.86 and 75 is 1.5.
 */
const budget = (state, index) => ({
  ...configuration.budgets[0],
  id: state,
  scopeName: ['Local workspace', 'Landing page', 'Nightly report'][index],
  spentUsd: [12.5, 43.1234, 75][index],
  reservedUsd: 0.02,
  utilization: [0.25, 0.86, 1.5][index],
  state,
});
const decision = (outcome, index) => ({
  id: `D${index}`,
  outcome,
  providerName: 'OPENAI',
  model: 'gpt-4.1-mini',
  reason: 'The call fits into every budget that holds for it.',
});
const status = {
  canManage: true,
  month: '2027-01',
  configuration,
  totals: {
    calls: 4210,
    inputTokens: 9_102_441,
    outputTokens: 812_330,
    estimatedCostUsd: 31.2041,
    unpricedCalls: 12,
  },
  quality: {
    analyzedTasks: 400,
    truncated: false,
    completedTasks: 360,
    failedTasks: 40,
    successRate: 0.9,
    buildSuccessRate: 0.714,
    averageDurationMs: 48_211,
    targetState: 'warning',
  },
  budgets: ['healthy', 'warning', 'exceeded'].map(budget),
  recentUsage: [],
  recentDecisions: ['allowed', 'warning', 'unpriced', 'denied', 'allowed', 'allowed'].map(decision),
  availableScopes: [{ scopeType: 'workspace', scopeId: 'local', scopeName: 'Local workspace' }],
  breakdown: Array.from({ length: 32 }, (_, index) => row(index)),
};
/**
 * Keeps from status what it does not replace, such as the month and the scopes. Rates are null and
 * not 0, because without finished tasks there is no rate.
 */
const nothing = {
  ...status,
  configuration: { ...configuration, pricingRules: [], budgets: [] },
  totals: { calls: 0, inputTokens: 0, outputTokens: 0, estimatedCostUsd: 0, unpricedCalls: 0 },
  quality: {
    ...status.quality,
    completedTasks: 0,
    failedTasks: 0,
    successRate: null,
    buildSuccessRate: null,
    averageDurationMs: null,
    targetState: 'insufficient-data',
  },
  budgets: [],
  recentDecisions: [],
  breakdown: [],
};

const base = { 'task:steps': () => [], 'workflow:pendingApprovals': () => [] };
/**
 * The dates compare as text, which works because toISOString writes them all in one form, in UTC.
 * The tasks thus follow the period that the page asks for, while before stays at 90.
 */
const full = {
  ...base,
  'task:outcomes': ({ from, to }) => ({
    tasks: Array.from({ length: 400 }, (_, index) => task(index)).filter(
      ({ createdAt }) => createdAt >= from && createdAt <= to,
    ),
    before: 90,
  }),
  'costQuality:status': () => status,
};
const empty = {
  ...base,
  'task:outcomes': () => ({ tasks: [], before: 0 }),
  'costQuality:status': () => nothing,
};
/**
 * Takes the text now and the page later, so that its result can serve as an act.
 */
const scrollTo = (text) => (page) =>
  page
    .getByText(text)
    .first()
    .evaluate((element) => element.scrollIntoView({ block: 'start' }));

export const address = '/analytics';

export const looks = {
  full: {
    answers: full,
    act: async (page) => {
      await page.locator('qx-daily-activity .day').nth(2).hover();
    },
  },
  trend: {
    answers: full,
    act: async (page) => {
      await page.getByText('Last Week').click();
      await page.getByText('Success Rate Trend').scrollIntoViewIfNeeded();
      await page.locator('qx-success-rate i').nth(2).hover();
    },
  },
  costs: { answers: full, act: scrollTo('FinOps and quality') },
  rules: {
    answers: full,
    act: async (page) => {
      // This label rests on the name that row(0) builds, "workspace 0".
      await page.getByLabel('Set a budget for workspace 0').click();
    },
  },
  empty: { answers: empty },
  'empty-costs': { answers: empty, act: scrollTo('FinOps and quality') },
  failed: {
    answers: {
      ...full,
      'costQuality:status': () => {
        // Only the cost data fails. The tasks still come from the full answers, so the error shows
        // beside figures that work.
        throw new Error('The stored governance data cannot be read.');
      },
    },
    act: scrollTo('FinOps and quality'),
  },
};
