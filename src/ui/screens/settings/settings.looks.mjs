/**
 * Made-up data and scripted visits that bring the settings page into the states worth looking at.
 * An entry of `looks` pairs the answers the window gets, by channel, with an optional `act` that
 * drives the page once it is there. Entries share the table `full` and lay their own answers over
 * it. The builders below derive workers and leases from an index alone, so the same call gives the
 * same fleet again.
 */
const policy = {
  mode: 'audit',
  allowedProviderIds: [],
  allowedModels: [],
  allowedOutboundHosts: ['api.example.test', '*.office.example'],
  destructiveActions: 'audit',
  productionPromotion: 'require-approval',
  maxEstimatedCostUsd: null,
};

/** What the settings hold beside the look. */
export const stored = {
  accessibility: {
    motion: 'system',
    contrast: 'standard',
    enhancedFocus: true,
    largeTargets: false,
    routeAnnouncements: true,
  },
  workspaceRoot: '/home/ada/.orvane/workspaces',
  maxContextTokens: 100_000,
  maxRepairAttempts: 5,
  telemetryEnabled: true,
  confirmBeforeQuit: true,
  logRetentionDays: 90,
  workspaceRetentionDays: 30,
  backupRetentionDays: 30,
  git: { authorName: 'Ada', authorEmail: 'ada@office.example', defaultBranch: 'main' },
  toolchainNodePath: null,
  toolchainPythonPath: null,
  toolchainJavaPath: null,
  toolchainAutoProvision: 'always',
  buildSandboxMode: 'auto',
  buildSandboxEngine: 'auto',
  buildSandboxImage: null,
  buildSandboxMemory: null,
  buildSandboxCpus: null,
  governancePolicy: policy,
};

/**
 * Counts back from one fixed moment, so the clock of the machine plays no part. A negative number
 * lies after that moment: lease 0 expires at time(-1), one minute later.
 */
const time = (minutesAgo) =>
  new Date(Date.UTC(2027, 2, 5, 13, 3) - minutesAgo * 60_000).toISOString();

/**
 * The remainders vary the workers. Index 2 gets 1 + 6 % 7 = 7 capabilities, the whole list, and
 * index 3 gets 1 + 9 % 7 = 3. `extra` comes last, so it wins over the rest.
 */
const worker = (index, extra = {}) => ({
  id: `worker-${index}`,
  poolId: index % 3 ? 'pool-1' : 'pool-2',
  name: ['This desktop', 'Build worker', 'Documents and long reports', 'Night shift'][index % 4],
  mode: 'local',
  capabilities: ['general', 'ai', 'build', 'git', 'document', 'network', 'shell'].slice(
    0,
    1 + ((index * 3) % 7),
  ),
  maxConcurrency: 3,
  enabled: true,
  drain: false,
  lastHeartbeatAt: time(0),
  createdAt: time(9000),
  updatedAt: time(900),
  health: ['online', 'online', 'draining', 'offline'][index % 4],
  activeLeases: index % 3,
  availableSlots: 2,
  ...extra,
});

/**
 * Leases 0 and 1 are active and have no end, which fits the cut at 2 in `fleet`. The test for an
 * error is the one that gives 'failed' from index 2 on. In `attempt`, true counts as 1, so leases
 * 0, 3 and 6 are at their second attempt.
 */
const lease = (index) => ({
  id: `lease-${index}`,
  workItemId: `TK${4_100_000_000 + index}`,
  workerId: `worker-${index % 4}`,
  poolId: 'pool-1',
  requiredCapabilities: index % 2 ? ['general'] : ['general', 'ai', 'network'],
  state: index < 2 ? 'active' : ['completed', 'completed', 'failed', 'expired'][index % 4],
  attempt: 1 + (index % 3 === 0),
  acquiredAt: time(index * 47 + 5),
  heartbeatAt: time(index * 47),
  expiresAt: time(index * 47 - 1),
  completedAt: index < 2 ? null : time(index * 47),
  error: index % 4 === 2 ? 'The step "Send" failed.' : null,
});

const pool = (id, name) => ({
  id,
  name,
  maxConcurrency: 3,
  enabled: true,
  createdAt: time(9000),
  updatedAt: time(900),
  activeLeases: 1,
  availableSlots: 2,
  workerCount: 2,
  onlineWorkerCount: 1,
});

/**
 * fleet(9, 52) has both pools, nine workers, two active leases and fifty recent ones. fleet(1, 0)
 * has one pool, one worker and no leases.
 */
const fleet = (workers, leases) => ({
  canManage: true,
  pools: [pool('pool-1', 'Local execution'), pool('pool-2', 'Heavy builds')].slice(0, workers),
  workers: Array.from({ length: workers }, (_, index) => worker(index)),
  activeLeases: Array.from({ length: leases }, (_, index) => lease(index)).slice(0, 2),
  recentLeases: Array.from({ length: leases }, (_, index) => lease(index)).slice(2),
  queuedWithoutCapacity: leases ? 2 : 0,
  leaseDurationSeconds: 45,
});

/**
 * An update answers with the change laid over `stored`, but `stored` itself stays as it is.
 */
const full = {
  'settings:update': (change) => ({ ...stored, ...change }),
  'settings:workspaceRootInfo': () => ({
    current: '/home/ada/Projects/agents',
    default: '/home/ada/.orvane/workspaces',
    isDefault: false,
    platform: 'linux',
  }),
  'settings:pickWorkspaceRoot': () => ({ path: '/home/ada/Work', error: null }),
  'settings:setWorkspaceRoot': ({ path }) => ({ path, restartRequired: true }),
  'analytics:summary': () => ({ totalEventsTracked: 42 }),
  'workerFleet:status': () => fleet(9, 52),
};

/**
 * Gives back a function of the page, so it can stand as an `act` or be awaited inside one.
 */
const tab = (name) => (page) => page.getByRole('tab', { name }).click();
/**
 * Stands in for an answer. Over 'settings:update' the page still loads and only saving fails; over
 * 'settings:get' the settings never arrive.
 */
const fail = () => {
  throw new Error('The workspace database is busy. Try again in a moment.');
};

export const address = '/settings';

export const looks = {
  general: { answers: full },
  'general-end': {
    answers: full,
    act: (page) => page.getByText('Ask before quitting').scrollIntoViewIfNeeded(),
  },
  refused: {
    answers: { ...full, 'settings:update': fail },
    act: (page) => page.getByText('Raleway').click(),
  },
  accessibility: { answers: full, act: tab('Accessibility') },
  workers: { answers: full, act: tab('Workers') },
  'workers-new': {
    answers: { ...full, 'workerFleet:status': () => fleet(1, 0) },
    act: tab('Workers'),
  },
  security: {
    answers: full,
    // The button is in the Security tab, so the tab has to be open before it is looked for.
    act: async (page) => {
      await tab('Security')(page);
      await page.getByText('Change…').click();
    },
  },
  'step-defaults': {
    answers: { ...full, 'workflow:list': () => [], 'workflow:runStats': () => [] },
    // A new hash moves the running app without loading it again. The dialog is imported on demand,
    // hence the long wait.
    act: async (page) => {
      await page.evaluate(() => (location.hash = '#/workflows?configure=agentic-coding'));
      await page.waitForTimeout(3000);
    },
  },
  search: {
    answers: full,
    // The search needs a moment to open, or the first letters would be typed elsewhere.
    act: async (page) => {
      await page.keyboard.press('Control+k');
      await page.waitForTimeout(800);
      await page.keyboard.type('telemetry');
      await page.keyboard.press('Enter');
    },
  },
  failed: { answers: { ...full, 'settings:get': fail } },
};
