/**
 * Describes named states of the tasks page for something that draws it. A look pairs canned
 * answers, keyed by channel name, with an optional act that drives the page through its visible
 * labels once it is open. The records come from small factories that cycle through short lists by
 * index, so the same index gives the same task on each run. Two sets of answers build on each
 * other: the bare one has an agent and workflows but no work, and the full one replaces its empty
 * lists. Most looks reuse one of the two and swap single channels.
 */
const NAMES = [
  'Sort the invoices of December by customer',
  'Fix the failing login test',
  'Summarise the meeting notes and write a list of what each person promised to do until Friday',
  'Translate the release notes',
  'Report (scheduled)',
  'Answer the question about refunds',
  'Build a page for the summer sale',
];
const STATUSES = ['EXECUTING', 'COMPLETED', 'FAILED', 'COMPLETED', 'QUEUED', 'PAUSED', 'CANCELLED'];
const SOURCES = [
  'user',
  'user',
  'webhook:telegram',
  'email:gmail',
  'scheduler:SC1',
  'webhook:slack',
];
const FOLDERS = ['/home/ada/work/web-shop', null, '/home/ada/work/invoices', null, null];

/**
 * Wraps around at the end of the list, so any index from 0 up finds an entry: with seven names,
 * index 9 gives the name at 2.
 */
const pick = (list, index) => list[index % list.length];
/**
 * Steps back 90 minutes per index from a fixed moment, so higher indexes are older: 0 gives 19:03
 * UTC, 1 gives 17:33, 2 gives 16:03.
 */
const time = (index) => new Date(Date.UTC(2026, 11, 21, 19, 3) - index * 5_400_000).toISOString();

/**
 * Names and statuses are both seven long and so stay paired, while sources repeat after six and
 * folders after five. Task 9 gets name 2, FAILED with its error message, the mail source and no
 * folder. The message follows the status of the index, not one passed in extra, so whoever
 * overrides the status must set the message too.
 */
const task = (index, extra = {}) => ({
  id: `TASK-${index}`,
  name: pick(NAMES, index),
  workflowId: 'default-workflow',
  status: pick(STATUSES, index),
  retryCount: index % 5 === 1 ? 2 : 0,
  providerId: null,
  model: null,
  prompt: 'Sort them by customer, then by date.',
  input: null,
  createdAt: time(index),
  updatedAt: time(index),
  errorMessage:
    pick(STATUSES, index) === 'FAILED' ? 'The agent did not answer in time. Try again.' : null,
  workspaceRoot: pick(FOLDERS, index),
  source: pick(SOURCES, index),
  ...extra,
});
/**
 * The index moves the hour, so 0 runs at 07:00 and 1 at 08:00. The id of schedule 1, SC1, is the
 * one that the scheduler entry in SOURCES points to.
 */
const schedule = (index, extra = {}) => ({
  id: `SC${index}`,
  name: 'Morning report',
  workflowId: 'report',
  scheduleType: 'DAILY',
  cronExpression: `0 ${7 + index} * * *`,
  timezone: 'Europe/Oslo',
  enabled: true,
  prompt: 'Collect what changed since yesterday and write it down in five sentences.',
  repositoryUrl: null,
  providerId: null,
  model: null,
  attachments: [],
  approvalMode: null,
  nextExecution: null,
  lastExecution: null,
  createdAt: time(1 + index * 4),
  updatedAt: time(1),
  workspaceRoot: null,
  ...extra,
});
/**
 * Calls without extra are fine, since spreading undefined adds nothing.
 */
const workflow = (id, name, extra) => ({
  id,
  name,
  version: '1.0.0',
  category: 'General',
  enabled: true,
  stepCount: 3,
  requiresAi: true,
  updatedAt: time(0),
  ...extra,
});
const agent = {
  id: 'PV1',
  name: 'Local agent',
  providerName: 'OLLAMA',
  apiProtocol: 'OLLAMA_NATIVE',
  baseUrl: 'http://127.0.0.1:11434',
  hasApiKey: false,
  model: 'trial-coder',
  models: ['trial-coder'],
  modelClassifications: { 'trial-coder': ['coding', 'reasoning'] },
  purposes: [],
  active: true,
};

/**
 * Each answer is a function, so a look can replace it with one that throws or never settles.
 */
const common = {
  'provider:list': () => [agent],
  'workflow:list': () => [
    workflow('report', 'Write a report'),
    workflow('review', 'Review a change'),
    workflow('old', 'Old import', { enabled: false }),
  ],
  'workflow:pendingApprovals': () => [],
  'task:runStatus': () => [],
  'task:steps': () => [],
  'apps:list': () => [],
  'task:list': () => [],
  'scheduler:list': () => [],
  'task:recentFolders': () => [
    { path: '/home/ada/work/web-shop', name: 'web-shop' },
    { path: '/home/ada/work/invoices', name: 'invoices' },
  ],
};
const steps = [{ id: 'S1', taskId: 'TASK-0', stepName: 'Implement safely', status: 'RUNNING' }];
/**
 * The spread comes first so that the channels below win over the empty ones. Steps belong to
 * TASK-0, which is EXECUTING, and the approval to TASK-5, which is PAUSED. The approval expires
 * about 17 minutes after the channel is asked, counted from the real clock and not from the fixed
 * moment.
 */
const full = {
  ...common,
  'task:list': () => Array.from({ length: 480 }, (_, index) => task(index)),
  'task:steps': ({ id }) => (id === 'TASK-0' ? steps : []),
  'workflow:pendingApprovals': () => [
    { taskId: 'TASK-5', workItemId: 'W1', message: 'Send it?', expiresAt: Date.now() + 1e6 },
  ],
  'scheduler:list': () => [
    schedule(0),
    schedule(1, { name: 'Weekly clean-up', enabled: false, scheduleType: 'WEEKLY' }),
  ],
};
const openForm = (page) => page.getByRole('button', { name: 'New task' }).click();
/**
 * Gives back a function, so the error is thrown when the channel is asked and not while the looks
 * are being built.
 */
const fail = (message) => () => {
  throw new Error(message);
};

export const address = '/tasks';

export const looks = {
  content: { answers: full },
  few: { answers: { ...common, 'task:list': () => [task(0), task(1), task(2)] } },
  selected: {
    answers: full,
    // nth counts from 0, so these are the third and the fifth box whose label starts with "Select
    // ".
    act: async (page) => {
      await page
        .getByRole('checkbox', { name: /^Select / })
        .nth(2)
        .click();
      await page
        .getByRole('checkbox', { name: /^Select / })
        .nth(4)
        .click();
    },
  },
  menu: {
    answers: full,
    act: (page) =>
      page
        .getByRole('button', { name: /^Actions for / })
        .nth(1)
        .click(),
  },
  filtered: {
    answers: full,
    // Typed keys go to whatever has the focus, so the order matters: the first text is the search,
    // the second names the saved filter, and the last starts a new search with that filter in
    // place.
    act: async (page) => {
      await page.keyboard.press('Control+f');
      await page.keyboard.type('invoice');
      await page.getByRole('button', { name: 'Save current' }).click();
      await page.keyboard.type('Invoices');
      await page.keyboard.press('Enter');
      await page.keyboard.press('Control+f');
      await page.keyboard.type('s');
    },
  },
  create: { answers: full, act: openForm },
  schedule: {
    answers: full,
    act: async (page) => {
      await openForm(page);
      await page.getByRole('tab', { name: 'Scheduled Task' }).click();
      await page.getByRole('button', { name: 'Add Scheduled Task' }).click();
    },
  },
  time: {
    answers: full,
    act: async (page) => {
      await openForm(page);
      await page.getByRole('tab', { name: 'Scheduled Task' }).click();
      await page.getByRole('button', { name: /^Time of day/ }).click();
    },
  },
  'no-agent': { answers: { ...full, 'provider:list': () => [] }, act: openForm },
  'edit-schedule': {
    answers: full,
    // Opens schedule 0, which keeps the default name. Taking the first match avoids the error that
    // a click raises when several elements show the text.
    act: (page) => page.getByText('Morning report').first().click(),
  },
  continue: {
    answers: full,
    // The menu item can be clicked only once the menu of the second row is open.
    act: async (page) => {
      await page
        .getByRole('button', { name: /^Actions for / })
        .nth(1)
        .click();
      await page.getByRole('menuitem', { name: 'Continue in workspace' }).click();
    },
  },
  edit: {
    answers: full,
    act: async (page) => {
      await page
        .getByRole('button', { name: /^Actions for / })
        .nth(1)
        .click();
      await page.getByRole('menuitem', { name: 'Edit task' }).click();
    },
  },
  loading: { answers: { ...common, 'task:list': () => new Promise(() => {}) } },
  empty: { answers: common },
  failed: {
    answers: {
      ...common,
      'task:list': fail('The workspace data cannot be read.'),
      'scheduler:list': fail('The workspace data cannot be read.'),
    },
  },
  partial: { answers: { ...full, 'scheduler:list': fail('The workspace data cannot be read.') } },
  triggers: {
    answers: common,
    // The address names no tab, so without a stored choice the page starts on the tasks and has to
    // be switched.
    act: (page) => page.getByRole('tab', { name: 'Triggers' }).click(),
  },
};
