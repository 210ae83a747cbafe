/*
 * Canned answers and page actions for showing the inbox in several states. Each entry of `looks`
 * pairs a table of channel answers with an optional `act` that clicks the page into the wanted
 * state. `full` fills the sections, `none` empties them, and the failing and loading looks replace
 * a single channel of `none`.
 */
import { ago, task } from '../tasks/detail/task-records.mjs';

const waiting = task({ id: 'T1', status: 'PAUSED' });
/**
 * T2 has a message to show. T3 and T4 have none, so without advice `failureEntry` falls back to
 * one sentence for BLOCKED and another for FAILED.
 */
const failures = [
  task({
    id: 'T2',
    name: 'Sort the invoices of March',
    status: 'FAILED',
    errorMessage: 'The archive at https://archive.example.test did not answer within 30 s.',
  }),
  task({ id: 'T3', name: 'Build the landing page', status: 'BLOCKED', errorMessage: null }),
  task({ id: 'T4', name: 'Translate the manual', status: 'FAILED', errorMessage: null }),
];
/**
 * `facts` is spread last, so it wins over the defaults; `work()` spreads undefined, which adds
 * nothing. Items made with another id still share task T1 and its evidence A1.
 */
const work = (facts) => ({
  id: 'HW-1',
  taskId: 'T1',
  title: 'Send the report to the team',
  description: '',
  status: 'pending',
  priority: 'high',
  assignee: 'Ada',
  dueAt: ago(-7200),
  escalationAt: ago(-3600),
  escalated: true,
  comments: [
    {
      id: 'C1',
      author: 'Grace',
      content: 'The figures of the north are checked.',
      evidenceIds: ['A1'],
      createdAt: ago(300),
    },
  ],
  evidenceIds: ['A1'],
  createdAt: ago(900),
  updatedAt: ago(300),
  resolvedAt: null,
  ...facts,
});
const full = {
  'task:list': () => [waiting, ...failures],
  'task:steps': () => [],
  'workflow:pendingApprovals': () => [
    {
      taskId: 'T1',
      workItemId: 'HW-1',
      message: 'The report is ready. Send it to all 14 people on the team?',
      expiresAt: Date.now() + 7_200_000,
    },
  ],
  'humanWork:list': () => [
    work(),
    work({ id: 'HW-2', title: 'Publish the page', status: 'approved' }),
    work({ id: 'HW-3', title: 'Delete old branches', status: 'rejected' }),
    work({ id: 'HW-4', title: 'Pay the invoice', status: 'expired' }),
  ],
  'humanWork:taskEvidence': () => [
    { id: 'A1', taskId: 'T1', name: 'figures.csv', mimeType: 'text/csv', size: 18240 },
  ],
  'mcp:elicitations': () => [
    {
      id: 'ME-1',
      serverName: 'Calendar',
      toolName: 'create_event',
      status: 'pending',
      message: 'Which calendar should the event go to?',
      createdAt: ago(120),
    },
  ],
  'agent:stats': () => ({
    providers: [
      {
        id: 'PV1',
        providerName: 'OPENAI',
        errors: 1,
        rateLimits: 2,
        recentErrors: [{ message: 'The provider answered 429: too many requests.' }],
      },
    ],
  }),
  'integrations:list': () => [{ id: 'I1', name: 'Mail', authType: 'oauth2' }],
  'integrations:oauth-status': () => ({
    configured: true,
    state: 'connected',
    missingScopes: [],
    hasRefreshToken: true,
    reconnectRequired: true,
    error: null,
    expiresAt: ago(60),
  }),
};
const none = {
  'task:list': () => [],
  'workflow:pendingApprovals': () => [],
  'humanWork:list': () => [],
  'mcp:elicitations': () => [],
  'agent:stats': () => ({ providers: [] }),
  'integrations:list': () => [],
};
/**
 * Thrown when the channel is asked, not when the table is built.
 */
const fail = () => {
  throw new Error('Busy.');
};

export const address = '/inbox';

/**
 * A promise that never settles keeps `loading` in its state for as long as the page is open.
 */
export const looks = {
  content: { answers: full },
  manage: {
    answers: full,
    // `nth(1)` counts from zero and so takes the second menu button. The exact match keeps longer
    // texts that contain "Manage" from being clicked.
    act: async (page) => {
      await page.getByLabel('More actions').nth(1).click();
      await page.getByText('Manage', { exact: true }).click();
    },
  },
  failures: { answers: full, act: (page) => page.getByText('Failed or blocked').click() },
  empty: { answers: none },
  failed: { answers: { ...none, 'humanWork:list': fail } },
  loading: { answers: { ...none, 'humanWork:list': () => new Promise(() => {}) } },
};
