/**
 * Sample data for the logs page and the scenes in which it can be looked at. A scene gives the
 * answers for the bridge channels and, where the state needs it, an act that leads the page there
 * with clicks and keys. Entries are computed from their index alone, so they come out the same on
 * each run.
 */
const COMPONENTS = ['main', 'ipc', 'workflow-engine', 'ai-gateway', 'scheduler', 'sync', 'mcp'];
const LEVELS = ['info', 'info', 'info', 'debug', 'warn', 'info', 'error', 'trace'];
const MESSAGES = [
  'Task "Sort the invoices" started',
  'IPC handlers registered',
  'Request to https://api.example.test/v1/chat?key=abc123 took 2140 ms and was retried with the next agent, because the first one did not answer within its limit',
  '[workflow-log] 12 of 40 files done',
  'Authorization: Bearer a1b2c3d4e5f6 was refused',
  'Schedule "Every morning" runs next at 07:00',
  'Worker "git" exited',
];

/**
 * Mixes a list without randomness. For index 5 and the eight levels, 35 + 1 = 36 leaves 4, which
 * is 'warn'. In a list of seven the first term drops out, so components and messages change after
 * five entries.
 */
const pick = (list, index) => list[(index * 7 + Math.floor(index / 5)) % list.length];

/**
 * A higher index is older by 7.3 seconds, which makes the list below newest first. Negative
 * indexes give times after that of index 0.
 */
const entry = (index, extra = {}) => ({
  timestamp: new Date(Date.UTC(2027, 2, 5, 13, 3, 22) - index * 7300).toISOString(),
  level: pick(LEVELS, index),
  message: pick(MESSAGES, index),
  component: pick(COMPONENTS, index),
  meta: {
    taskId: `TASK-${index}`,
    durationMs: index * 13,
    attempt: { count: 2, password: 'hunter2', reason: 'The agent did not answer in time.' },
  },
  ...extra,
});

const entries = Array.from({ length: 1000 }, (_, index) => entry(index));
const file = {
  path: '/home/ada/.orvane/logs/exports/logs-1772712202000.jsonl',
  fileName: 'logs-1772712202000.jsonl',
  directory: '/home/ada/.orvane/logs/exports',
  bytes: 1_240_000,
  entries: 1000,
};
const full = { 'logs:get': () => entries, 'logs:search': () => entries.slice(0, 40) };
const exported = {
  ...full,
  'logs:export': () => file,
  'logs:readExport': () => ({ entries: entries.slice(0, 500), total: 1000, bytes: file.bytes }),
};

export const address = '/logs';

export const looks = {
  content: { answers: full },
  details: {
    answers: full,
    act: (page) => page.locator('[role=row]').nth(4).locator('qx-marked-text').click(),
  },
  search: {
    answers: full,
    act: async (page) => {
      await page.keyboard.press('Control+f');
      await page.keyboard.type('request');
      // Outlasts the 300 ms that the page waits after the last key before it searches.
      await page.waitForTimeout(500);
    },
  },
  menu: {
    answers: full,
    act: (page) => page.locator('[role=row]').nth(3).click({ button: 'right' }),
  },
  arrived: {
    answers: full,
    act: async (page, tell) => {
      await page.locator('[role=grid]').focus();
      // Goes to the end of the list first, so that the new entries arrive while its top is out of
      // view.
      await page.keyboard.press('End');
      await page.waitForTimeout(200);
      await tell('event:log-appended', [
        entry(-2, { message: 'New' }),
        entry(-3, { message: 'Newer' }),
      ]);
    },
  },
  exported: { answers: exported, act: (page) => page.getByText('Export', { exact: true }).click() },
  preview: {
    answers: exported,
    act: async (page) => {
      await page.getByText('Export', { exact: true }).click();
      await page.getByText('Open in Orvane').click();
    },
  },
  loading: { answers: { 'logs:get': () => new Promise(() => {}) } },
  empty: { answers: { 'logs:get': () => [] } },
  failed: {
    answers: {
      'logs:get': () => {
        throw new Error('The log folder cannot be read. Check its permissions and try again.');
      },
    },
  },
  'no-match': {
    answers: { ...full, 'logs:search': () => [] },
    act: async (page) => {
      await page.keyboard.press('Control+f');
      await page.keyboard.type('nothing like this');
      await page.waitForTimeout(500);
    },
  },
  'refresh-failed': {
    answers: () => {
      // Holds one good answer. The first load takes it, and the click on Refresh then finds the
      // array empty and fails with the list already filled.
      const reads = [() => entries];
      const fail = () => {
        throw new Error('The log folder cannot be read.');
      };
      return { 'logs:get': () => (reads.pop() ?? fail)() };
    },
    act: (page) => page.getByText('Refresh', { exact: true }).click(),
  },
};
