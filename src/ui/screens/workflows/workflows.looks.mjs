/**
 * Makes up answers for the workflows screen and pairs them with the steps that bring the page into
 * one state after another. A look holds answers, one function per bridge channel, and where needed
 * an act that drives the page through Playwright locators. Rows are computed from their index, so
 * a look shows the same rows on each run.
 */
const NAMES = [
  'Triage the support inbox',
  'Nightly invoice export',
  'Review pull requests',
  'Summarise the week for the board, with figures of all regions and a comparison to last year',
  'Sync customers to the CRM',
  'Rotate the staging keys',
  'Draft release notes',
];
const CATEGORIES = ['Automation', 'Finance', 'DevOps', 'General', 'Integrations', 'Research'];
const STATUSES = ['COMPLETED', 'FAILED', 'COMPLETED', 'RUNNING'];

/**
 * Index 7 is the first to reuse a name and gets its number behind it: 'Triage the support inbox
 * 7'. Steps stay within 1 to 23, as index 4 gives 1 + 28 % 23 = 6. Each row is 40,000 seconds,
 * about 11 hours, older than the one before.
 */
const workflow = (index) => ({
  id: index === 3 ? 'default-workflow' : `wf-${index}`,
  name: NAMES[index % NAMES.length] + (index < NAMES.length ? '' : ` ${index}`),
  version: `1.${index % 12}.0`,
  category: CATEGORIES[index % CATEGORIES.length],
  enabled: index % 4 !== 1,
  stepCount: 1 + ((index * 7) % 23),
  requiresAi: true,
  updatedAt: new Date(Date.UTC(2027, 2, 5) - index * 40_000_000).toISOString(),
});
const runs = (index) => ({
  workflowId: `wf-${index}`,
  runCount: (index * 37) % 1300,
  lastRunAt: '2027-03-04T08:00:00.000Z',
  lastStatus: STATUSES[index % STATUSES.length],
});
const list = (length) => ({
  'workflow:list': () => Array.from({ length }, (_, index) => workflow(index)),
  'workflow:runStats': () => Array.from({ length }, (_, index) => runs(index)),
});
const full = list(1000);
const table = (page) => page.getByRole('button', { name: 'Table' }).click();

export const address = '/workflows';

export const looks = {
  content: { answers: full },
  few: { answers: list(3) },
  table: {
    answers: full,
    // Names repeat every seven rows and getByLabel accepts a part of a label, so several rows can
    // fit. Without first() the click would fail on more than one match.
    act: async (page) => {
      await table(page);
      await page.getByLabel('Select Nightly').first().click();
      await page.getByLabel('Select Review').first().click();
    },
  },
  search: {
    answers: full,
    act: async (page) => {
      await page.keyboard.press('Control+f');
      await page.keyboard.type('invoice');
    },
  },
  empty: { answers: list(0) },
  create: {
    answers: full,
    // Nothing is typed before the button is pressed, so the dialog is shown as it answers an
    // untouched form.
    act: async (page) => {
      await page.keyboard.press('Control+n');
      await page.getByRole('button', { name: 'Create & design' }).click();
    },
  },
  send: {
    answers: {
      ...full,
      'workflow:p2pPublicKey': () => ({ publicKey: 'MCowBQYDK2VuAyEA' }),
      'workflow:exportEncrypted': () => ({ payload: `{"v":1,"data":"${'a8Fk2'.repeat(200)}"}` }),
    },
    act: async (page) => {
      await page.getByLabel('Actions for').first().click();
      await page.getByRole('menuitem', { name: 'Share securely' }).click();
      await page.getByLabel("Recipient's public key").fill('MCowBQYDK2VuAyEA');
      await page.getByRole('button', { name: 'Encrypt' }).click();
    },
  },
  receive: {
    answers: {
      ...full,
      'workflow:p2pPublicKey': () => ({
        publicKey: 'MCowBQYDK2VuAyEAx8TtpSVZ9mNf0hYxqJ4b1oRk3nJq0eF5sVb2uYk7GjU=',
      }),
    },
    act: async (page) => {
      await page.getByLabel('More ways to get workflows').click();
      await page.getByRole('menuitem', { name: 'Receive Encrypted' }).click();
      await page.getByRole('button', { name: 'Decrypt' }).click();
    },
  },
};
