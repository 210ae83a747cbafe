/*
 * Sets up the states in which the promotion dialog can be looked at. Each entry of `looks` pairs
 * fake answers, by IPC channel, with an `act` that takes the page to the state. Small factories
 * build a complete preview, release or review, and a look overrides only what it is about. All of
 * them start from `address`, the editor of the workflow `look`, where the menu opens the dialog.
 */
import { answersFor, chooseInMenu, invoices } from '../editor/editor-answers.mjs';

/**
 * Repeats the seed and cuts it to 64 characters: a seed of 10 appears six times in full, then its
 * first 4 characters. The same seed gives the same hash, so the looks do not vary between runs.
 */
const hash = (seed) => seed.repeat(64).slice(0, 64);
const fingerprint = hash('3fa91c07be');

/**
 * The hash is built from the name without its non-word characters, in lower case: "Expense form"
 * gives the seed `expenseform`. Kinds called without a version leave it undefined.
 */
const artifact = (kind, name, change, version) => ({
  kind,
  id: name,
  name,
  hash: hash(name.replace(/\W/g, '').toLowerCase()),
  change,
  version,
});
/**
 * Covers the four kinds of change that the report has tones for, and one name that is long enough
 * to strain the layout.
 */
const artifacts = [
  artifact('workflow', 'Invoices', 'changed', '1.4.2'),
  artifact('workflow', 'Look up a supplier', 'unchanged', '2.0.0'),
  artifact('template', 'Monthly report for the accountant and everyone who asked', 'added'),
  artifact('integration', 'Accounting', 'unchanged'),
  artifact('form', 'Expense form', 'removed'),
];
/**
 * By default a release that nothing blocks; outside development it still needs the user's
 * approval. Production has test as its prerequisite, test has development, and development finds
 * no entry and gets null. `more` is spread last, so its fields win.
 */
const preview = (target, more = {}) => ({
  workflowId: 'look',
  workflowName: 'Invoices',
  workflowVersion: '1.4.2',
  target,
  fingerprint,
  artifacts,
  secretReferences: [],
  blockers: [],
  warnings: [],
  approvalRequired: target !== 'development',
  prerequisite: { test: 'development', production: 'test' }[target] ?? null,
  prerequisiteSatisfied: true,
  alreadyCurrent: false,
  reviewRequired: false,
  reviewApproved: false,
  reviewRequestId: null,
  ...more,
});
/**
 * The warning below speaks of 3 credentials, which are these three names. Change them together.
 */
const secretReferences = ['API_TOKEN', 'MAIL_PASSWORD', 'integration:accounting:credential'];
const warnings = ['3 credentials must be set up in the target environment.'];

/**
 * Runs from new to old: index 0 is version 1.4.40, index 39 is 1.4.1. The day counts down from 30,
 * and at index 30 it reaches 0, which `Date.UTC` rolls into the month before, so a list of 40
 * stays in order.
 */
const release = (index) => ({
  id: `r${index}`,
  workflowVersion: `1.4.${40 - index}`,
  environment: ['test', 'development', 'development', 'production'][index % 4],
  fingerprint: hash(`${index}c07be`),
  createdAt: new Date(Date.UTC(2027, 0, 30 - index, 9, 12)).toISOString(),
});

/**
 * Has the target and the fingerprint of the production preview, so its card is the current one
 * unless `stale` is set.
 */
const review = (id, more = {}) => ({
  id,
  workflowId: 'look',
  workflowName: 'Invoices',
  target: 'production',
  fingerprint,
  title: 'Read amounts from scanned invoices',
  description: 'The new step reads PDFs. Please look at the rules for foreign currencies.',
  state: 'open',
  stale: false,
  artifacts,
  git: {
    branch: 'main',
    commitSha: hash('9d2e4b'),
    artifactPath: `.orvane/reviews/look/${fingerprint}-production.json`,
  },
  votes: [],
  createdAt: '2027-01-28T14:05:00.000Z',
  ...more,
});
const vote = (decision, note) => ({ decision, note, reviewer: { displayName: 'Local user' } });
/**
 * Its fingerprint matches too; `stale` alone keeps it from being current, in spite of the
 * approval.
 */
const old = review('b', {
  title: 'First release',
  description: '',
  stale: true,
  state: 'approved',
  votes: [vote('approve', 'Tried it with the invoices of May.')],
});
/**
 * A repository path is filled in only along with a required review, so the optional policy shows
 * its field without one.
 */
const status = (requests, productionReview = 'required') => ({
  policy: {
    productionReview,
    repositoryPath: productionReview === 'required' ? '/home/ada/reviews' : '',
  },
  requests,
  canManagePolicy: true,
  canCreate: true,
  canDecide: true,
});

/**
 * An override replaces the whole answer of its channel. The default preview goes by the target it
 * is asked for, so it suits both development, which loads first, and the stage chosen afterwards.
 */
const answers = (more = {}) =>
  answersFor(invoices(), {
    'workflow:promotionPreview': ({ target }) => preview(target),
    'workflow:promotionHistory': () => [0, 1, 2, 3, 4].map(release),
    'configurationReview:status': () => status([]),
    ...more,
  });
/**
 * Returns the step instead of running it, so that it can serve as an `act` or be called inside
 * one. The pause gives the answer for the chosen stage time to be drawn.
 */
const to = (environment) => async (page) => {
  await chooseInMenu(page, 'Release');
  await page.locator('.track button', { hasText: environment }).click();
  await page.waitForTimeout(400);
};

export const address = '/workflows/look/edit';

export const looks = {
  first: {
    answers: answers({
      'workflow:promotionHistory': () => [],
      'configurationReview:status': () => status([], 'optional'),
    }),
    act: to('Development'),
  },
  blocked: {
    answers: answers({
      'workflow:promotionPreview': ({ target }) =>
        preview(target, {
          prerequisiteSatisfied: false,
          blockers: ['The integration "Accounting" is disabled.'],
          secretReferences,
          warnings,
        }),
    }),
    act: to('Test'),
  },
  review: {
    answers: answers({
      'workflow:promotionPreview': ({ target }) =>
        preview(target, { reviewRequired: true, secretReferences, warnings }),
      'configurationReview:status': () => status([review('a'), old]),
    }),
    act: to('Production'),
  },
  approved: {
    answers: answers({
      'workflow:promotionPreview': ({ target }) =>
        preview(target, {
          reviewRequired: true,
          reviewApproved: true,
          reviewRequestId: 'CR202701281405',
          artifacts: Array.from({ length: 200 }, (_, index) =>
            artifact('template', `Letter number ${index + 1}`, 'unchanged'),
          ),
        }),
      'workflow:promotionHistory': () => Array.from({ length: 40 }, (_, index) => release(index)),
      'configurationReview:status': () =>
        status([
          review('a', { state: 'approved', votes: [vote('approve', 'Go ahead.')] }),
          ...Array.from({ length: 20 }, (_, index) => ({ ...old, id: `old${index}` })),
        ]),
      'workflow:promote': () => {
        // Only the promotion fails. The preview that is loaded again afterwards succeeds, so this
        // message stands beside a complete report.
        throw new Error('The governance policy denies releases to production on Fridays.');
      },
    }),
    // The box has to be ticked before the click: production needs approval, and the promotion is
    // not sent without it. The review is approved in the answers for the same reason.
    act: async (page) => {
      await to('Production')(page);
      await page.getByRole('checkbox').check();
      await page.getByRole('button', { name: 'Promote to Production' }).click();
    },
  },
  loading: {
    answers: answers({ 'workflow:promotionPreview': () => new Promise(() => undefined) }),
    act: to('Test'),
  },
  failed: {
    answers: answers({
      'workflow:promotionPreview': () => {
        // Fails for whichever stage is asked for, so no preview is ever there and the message
        // stands alone.
        throw new Error('Production release R1 failed its integrity seal. Restore it first.');
      },
    }),
    act: to('Production'),
  },
};
