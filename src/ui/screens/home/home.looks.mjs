/**
 * Supplies made-up answers for the home page and the named looks in which to show it. Small
 * builders make tasks, workflows and metrics from an index or a share, and two sets of answers,
 * fresh and full, put them under their IPC channels. Each look joins such a set with an optional
 * act on the page, such as folding the checklist. Times are reckoned back from now, so the ages on
 * the page stay the same from run to run.
 */
const ago = (minutes) => new Date(Date.now() - minutes * 60_000).toISOString();
/**
 * The place in this list matters: task() uses the same remainder by 6 to choose times and errors
 * that fit the status.
 */
const STATUSES = ['COMPLETED', 'EXECUTING', 'FAILED', 'COMPLETED', 'QUEUED', 'CANCELLED'];
const NAMES = [
  'Sort the invoices of March',
  'Build the landing page, with the new colours and a form that asks for an address and a name',
  'Fetch the exchange rates',
  'Summarise the support tickets of this week',
  'Nightly report',
];

/**
 * Remainder 4 is QUEUED and has no start, 1 is EXECUTING and has no end, and 2 is FAILED and has
 * an error. Task 8, for instance, has 8 % 6 = 2, so it failed and carries the message. Names
 * repeat after five and statuses after six, so a pair comes back only after thirty tasks.
 */
const task = (index) => ({
  id: `TASK-${index}`,
  name: NAMES[index % NAMES.length],
  status: STATUSES[index % STATUSES.length],
  createdAt: ago(index * 47 + 2),
  updatedAt: ago(index * 47 + 1),
  startedAt: index % 6 === 4 ? null : ago(index * 47 + 2),
  completedAt: [1, 4].includes(index % 6) ? null : ago(index * 47),
  errorMessage: index % 6 === 2 ? 'The exchange did not answer within 30 seconds.' : null,
  input: null,
});
/**
 * A share of 0 gives the figures of a new profile and 1 those of a busy one. The workflow count
 * goes from 1 to 24, the same as the lists in fresh and full.
 */
const dashboard = (share) => ({
  activeTasks: 3 * share,
  queuedTasks: 12 * share,
  completedTasks: 1284 * share,
  failedTasks: 17 * share,
  workflowCount: 1 + 23 * share,
  scheduleCount: 6 * share,
  enabledScheduleCount: 4 * share,
  projectCount: 5 * share,
  appCount: 9 * share,
  knowledgeCount: 212 * share,
  connectorCount: 8 * share,
});
const health = {
  database: 'up',
  scheduler: 'up',
  providers: 'up',
  workers: 'degraded',
  mcpServers: 'up',
};
const system = (share) => ({
  tasksExecuted: 1284 * share,
  tasksFailed: 17 * share,
  buildSuccessRate: 0.667 * share,
  averageExecutionTimeMs: 48_211 * share,
  queueSize: 12 * share,
  providerUsage: {},
  tokenUsage: { input: 0, output: 0, total: 18_402_113 * share, byProvider: {} },
});
/**
 * Indexes 1, 4, 7 and so on are disabled. Each workflow is 700 minutes older than the one before,
 * so the list runs from newest to oldest.
 */
const workflow = (index) => ({
  id: `WF-${index}`,
  name: NAMES[(index + 2) % NAMES.length],
  version: '1.0.3',
  enabled: index % 3 !== 1,
  updatedAt: ago(index * 700 + 20),
});
const agent = {
  id: 'PV1',
  providerName: 'OPENAI',
  hasApiKey: true,
  active: true,
  model: 'gpt-4o-mini',
  models: ['gpt-4o-mini'],
  modelClassifications: { 'gpt-4o-mini': ['general'] },
};
/**
 * These point to TASK-1 and TASK-2, which task() makes too. They expire an hour after the module
 * is loaded.
 */
const approvals = [1, 2].map((index) => ({
  taskId: `TASK-${index}`,
  workItemId: `W${index}`,
  message: 'Go on?',
  expiresAt: Date.now() + 3_600_000,
}));

/**
 * Answers are functions, so each call builds its list anew with ages that fit the moment.
 */
const fresh = {
  'task:list': () => [],
  'workflow:list': () => [workflow(0)],
  'workflow:pendingApprovals': () => [],
  'project:list': () => [],
  'knowledge:list': () => [],
  'apps:list': () => [],
  'metrics:dashboard': () => dashboard(0),
  'metrics:system': () => system(0),
  'metrics:health': () => ({ ...health, providers: 'degraded', workers: 'up' }),
  'onboarding:status': () => ({ progress: 'not_started' }),
};
/**
 * Entries after the spread replace those of fresh. Projects, documents and apps are not replaced,
 * so they stay empty here as well.
 */
const full = {
  ...fresh,
  'task:list': () => Array.from({ length: 400 }, (_, index) => task(index)),
  'task:steps': () => [],
  'workflow:list': () => Array.from({ length: 24 }, (_, index) => workflow(index)),
  'workflow:pendingApprovals': () => approvals,
  'metrics:dashboard': () => dashboard(1),
  'metrics:system': () => system(1),
  'metrics:health': () => health,
  'onboarding:status': () => ({ progress: 'in_progress' }),
  'provider:list': () => [agent],
  'provider:test': () => ({ ok: true, latencyMs: 412 }),
};
const fail = () => {
  throw new Error('The database is busy.');
};
const scrollDown = (page) => page.locator('main').evaluate((main) => main.scrollTo(0, 9999));

export const address = '/home';

export const looks = {
  fresh: { answers: fresh },
  'fresh-end': { answers: fresh, act: scrollDown },
  full: {
    answers: full,
    // Puts the checklist away so that the rest of the page takes its place.
    act: (page) => page.getByLabel('Dismiss getting started panel').click(),
  },
  'full-end': {
    answers: full,
    // The order counts: the panel is dismissed first, the check is started, and the page is
    // scrolled down last, once the button has been used.
    act: async (page) => {
      await page.getByLabel('Dismiss getting started panel').click();
      await page.getByText('Check Connectivity').click();
      await scrollDown(page);
    },
  },
  collapsed: { answers: full, act: (page) => page.getByLabel('Collapse checklist').click() },
  loading: {
    answers: {
      ...fresh,
      'metrics:dashboard': () => new Promise(() => {}),
      'task:list': () => new Promise(() => {}),
    },
    // Two of its answers never settle, so loadHome() goes on waiting and the page stays in its
    // loading state.
    act: (page) => page.getByLabel('Collapse checklist').click(),
  },
  failed: {
    answers: { ...fresh, 'metrics:dashboard': fail, 'task:list': fail },
    // Metrics and tasks are the two loads whose failure sets partialFailure, so failing both shows
    // the warning.
    act: (page) => page.getByLabel('Collapse checklist').click(),
  },
};
