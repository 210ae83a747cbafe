/**
 * Defines the states in which the account page can be viewed, each as a set of faked channel
 * answers and, where needed, an action that clicks the page into that state. The records below are
 * shared, and a look replaces single answers by spreading them first and naming its own after.
 */
const person = {
  signedIn: true,
  email: 'ada.lovelace@analytical-engines.example',
  displayName: 'Ada King Lovelace',
  avatarUrl: null,
  problem: null,
};

/**
 * Combines a very long name, a suspended status and stale data in one record.
 */
const organization = {
  inOrganization: true,
  organizationName: 'Analytical Engines of the Whole North West and All Its Neighbours',
  organizationSlug: 'analytical-engines',
  organizationStatus: 'SUSPENDED',
  role: 'ORG_ADMIN',
  agents: [],
  stale: true,
};

const synced = {
  state: 'synced',
  enabled: true,
  lastSyncedAt: new Date().toISOString(),
  lastError: null,
  pending: [],
  conflicts: [],
};

/**
 * Ranges from 0 and 1 up to 189,203, so empty, single and grouped numbers appear side by side.
 */
const counts = {
  workflows: 1204,
  apps: 36,
  templates: 8,
  connectors: 14,
  knowledge: 20_411,
  projects: 3,
  tasks: 189_203,
  assistant: 512,
  memories: 0,
  triggers: 1,
  agents: 4,
  secrets: 0,
  analytics: 77_120,
};

/**
 * Signed in without an organization; the organization look overrides that answer.
 */
const signedIn = {
  'session:status': () => person,
  'session:organization': () => ({ ...organization, inOrganization: false }),
  'sync:status': () => synced,
  'userData:summary': () => counts,
};

/**
 * Ticks exactly two categories, projects and tasks; the review look relies on this when it clicks
 * "Review 2 selected".
 */
const choose = async (page) => {
  await page.getByText('Choose data to clear').click();
  await page.getByText('Projects, their').click();
  await page.getByText('Every task and').click();
};

export const address = '/account';

export const looks = {
  guest: {
    answers: { 'sync:status': () => ({ ...synced, state: 'off', enabled: false }) },
  },
  account: { answers: signedIn, act: (page) => page.getByText('What gets synced?').click() },
  organization: {
    answers: {
      ...signedIn,
      'session:organization': () => organization,
      'sync:status': () => ({
        ...synced,
        state: 'conflict',
        conflicts: ['workflows', 'knowledge'],
      }),
    },
  },
  waiting: {
    answers: { 'session:signIn': () => new Promise(() => {}) },
    // The answer to this sign-in is a promise that never settles, so the page stays in its waiting
    // state.
    act: (page) => page.getByText('Sign in with Orvane').click(),
  },
  choose: { answers: signedIn, act: choose },
  review: {
    answers: {
      ...signedIn,
      'userData:clear': () => ({
        cleared: ['projects', 'tasks'],
        removedRows: {},
        failures: ['Tasks & run history was not fully cleared (task_steps).'],
      }),
    },
    act: async (page) => {
      await choose(page);
      await page.getByText('Review 2 selected').click();
      // Lower case is enough, as the confirmation ignores case, so the next click goes through and
      // brings up the partial failure.
      await page.getByLabel('Type DELETE').fill('delete');
      await page.getByText('Delete permanently').click();
    },
  },
};
