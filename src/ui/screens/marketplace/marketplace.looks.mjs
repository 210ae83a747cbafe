/**
 * Provides made-up marketplace data and the scenarios in which the screen is to be looked at. Each
 * look names the answers for the bridge channels and, where needed, an `act` that drives the
 * window into the wanted state. The items are computed from their index, so the same item has the
 * same content on each run. A few of them are then replaced to show the installed states.
 */
const CATEGORIES = [
  'Business',
  'Finance',
  'Development',
  'Documents',
  'Human resources',
  'Support',
  'Marketing',
  'Research',
  'Operations',
  'Legal and compliance',
  'Education',
  'Personal',
].map((name, index) => ({ id: `C${index}`, name, description: `All about ${name}` }));

/**
 * Types, names and texts have 5, 6 and 4 entries. As the lengths differ, walking them with one
 * index keeps giving new combinations.
 */
const TYPES = ['WORKFLOW', 'TEMPLATE', 'APP', 'CONNECTOR', 'DASHBOARD'];
const NAMES = [
  'Payment reminder',
  'Weather at the office',
  'Review of pull requests with a summary for everybody who was not there',
  'Open orders',
  'Minutes',
  'Find duplicates in customer records',
];
const TEXTS = [
  'A friendly letter for invoices that are two weeks late.',
  'Asks a weather service every morning, and keeps the answer for your reports. Works offline with the last answer, and tells you once it is older than a day or two.',
  '',
  'An empty board for the orders of the week.',
];
/**
 * Wraps round at the end of the list: index 5 in the four texts gives entry 1.
 */
const pick = (list, index) => list[index % list.length];

/**
 * The remainders spread the variants: each fourth item has no category, each third is official,
 * and even ones have no rating. Item 0 is therefore official, without category and unrated.
 * `extra` is spread last so that it can override any of this.
 */
const item = (index, extra = {}) => ({
  id: `I${index}`,
  name: pick(NAMES, index),
  description: pick(TEXTS, index),
  type: pick(TYPES, index),
  category: index % 4 ? pick(CATEGORIES, index) : null,
  authorName: index % 3 ? 'Grace Hopper & friends of good software' : 'Orvane',
  isOfficial: index % 3 === 0,
  downloads: index * 311,
  installations: index * 287,
  rating: index % 2 ? 4.5 : 0,
  packageFormat: 'standard-bundle',
  packageVersion: 1,
  dependencies: { apps: index % 2, workflows: index % 3, forms: index % 2, templates: 0 },
  requiredSecrets: [],
  allowFork: true,
  currentRelease: { id: `R${index}`, version: '1.2.0', releaseNotes: '', forceUpdate: false },
  installed: false,
  updateAvailable: false,
  updateRequired: false,
  secretsConfigured: true,
  ...extra,
});

/**
 * Older than the 1.2.0 that `item` gives as current release, so it suits the items with an update.
 * Item 4 overrides it to be up to date.
 */
const installed = { installed: true, installedVersion: '1.0.0' };
const items = Array.from({ length: 24 }, (_, index) => item(index));
items[1] = item(1, { ...installed, updateAvailable: true });
items[2] = item(2, { ...installed, updateAvailable: true, updateRequired: true });
items[4] = item(4, { ...installed, installedVersion: '1.2.0' });
// Counting from zero, this is also the position of the card that `openDetails` clicks, so the
// details show missing secrets.
items[5] = item(5, { ...installed, secretsConfigured: false, requiredSecrets: ['apiKey', 'user'] });

/**
 * The total may exceed the content, to show paging without making the items: 1234 in pages of 24
 * gives 52 pages. An empty page has 0 pages.
 */
const page = (content, totalElements = content.length) => ({
  content,
  totalElements,
  totalPages: Math.ceil(totalElements / 24),
  number: 0,
  size: 24,
});
const full = {
  'marketplace:items': () => page(items, 1234),
  'marketplace:categories': () => CATEGORIES,
};
const offline = () => {
  throw new Error('The marketplace cannot be reached. Check your connection and try again.');
};
/**
 * Returns the `act` instead of running it. Without a tab name the dialog stays on the tab it opens
 * with.
 */
const openDetails = (tab) => async (window) => {
  await window.locator('qx-marketplace-card').nth(5).click();
  if (tab) await window.getByRole('tab', { name: tab }).click();
};

export const address = '/marketplace';

/**
 * The loading look answers with a promise that never settles, which holds the screen in that state
 * for as long as it is looked at.
 */
export const looks = {
  content: { answers: full },
  filtered: {
    answers: full,
    // The answers ignore the filters, so the same 24 items come back and the look shows the chosen
    // filters, not a narrowed list. The wait gives the typed text time to take effect.
    act: async (window) => {
      await window.getByRole('button', { name: 'Workflows' }).last().click();
      await window.getByRole('button', { name: 'Finance' }).first().click();
      await window.getByRole('textbox').fill('invoices');
      await window.waitForTimeout(500);
    },
  },
  scrolled: {
    answers: full,
    act: (window) => window.locator('.page').evaluate((element) => element.scrollTo(0, 500)),
  },
  loading: { answers: { ...full, 'marketplace:items': () => new Promise(() => {}) } },
  empty: { answers: { 'marketplace:items': () => page([]), 'marketplace:categories': () => [] } },
  offline: { answers: { 'marketplace:items': offline, 'marketplace:categories': offline } },
  details: { answers: full, act: openDetails() },
  contents: { answers: full, act: openDetails('Package Contents') },
  permissions: { answers: full, act: openDetails('Security & Permissions') },
  publisher: { answers: full, act: openDetails('Publisher Info') },
};
