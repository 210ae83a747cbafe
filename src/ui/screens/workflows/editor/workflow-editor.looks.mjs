/*
 * Describes the states of the workflow editor that can be looked at, all at one address. An entry
 * of looks pairs the answers that the screen gets for its requests with an optional act, which
 * clicks through the page until the state shows. The constants above it build sample data with
 * fixed values, and answers() and bare turn that data into a full and a sparse set of answers.
 */
import { sampleStep } from '#shared/workflow/samples';

import { answersFor, invoices } from './editor-answers.mjs';

const steps = [
  sampleStep('Fetch new invoices', 'HTTP_REQUEST', { url: 'https://example.test' }),
  sampleStep('Read amounts and dates', 'STRUCTURED_EXTRACT'),
  sampleStep('Write the report', 'TEMPLATE_RENDER'),
];

/**
 * The variables hold a text, a number, a boolean, an object and null, and one input has no
 * description, so the tabs show differing kinds of values.
 */
const workflow = invoices(steps, {
  description: 'Reads what came in over night and tells the accountant.',
  contract: {
    inputs: [
      { key: 'month', type: 'string', required: true, description: 'Such as 2027-01' },
      { key: 'limit', type: 'number', required: false, description: '' },
    ],
    outputs: [{ key: 'report', type: 'string', required: true, description: 'In Markdown' }],
  },
  variables: {
    region: 'riyadh_central',
    retries: 3,
    notify: true,
    accounts: { travel: 6120, food: 6130 },
    nothing: null,
  },
});

/**
 * Counts backwards: index 0 is 1.4.30 on the thirtieth of the month, index 2 is 1.4.28 and was
 * restored, and index 29 is 1.4.1 on the first, which was created.
 */
const version = (index) => ({
  id: `v${index}`,
  workflowId: 'look',
  name: 'Invoices',
  version: `1.4.${30 - index}`,
  action: index === 2 ? 'restored' : index === 29 ? 'created' : 'updated',
  stepCount: index % 3,
  createdAt: new Date(Date.UTC(2027, 0, 30 - index, 9, 12)).toISOString(),
});
const user = (id, name, kind, detail, enabled = true) => ({ id, name, kind, detail, enabled });
const usage = {
  workflowId: 'look',
  apps: [user('a', 'Expense form', 'app', 'Linked App')],
  schedules: [user('s', 'Every morning', 'schedule', '0 7 * * *', false)],
  webhooks: [],
  emailTriggers: [user('e', 'Accounting mailbox', 'email', 'accounting@example.test')],
  workflows: [user('w', 'Close the month', 'workflow', 'Reusable call pinned by v2.0.0')],
  total: 4,
};
/**
 * The total is written out, not counted, so it has to change together with the lists.
 */
const unused = { ...usage, apps: [], schedules: [], emailTriggers: [], workflows: [], total: 0 };

const secrets = ['API_TOKEN', 'MAIL_PASSWORD'].map((key) => ({
  key,
  createdAt: '2027-01-01T00:00:00.000Z',
  updatedAt: '2027-01-01T00:00:00.000Z',
}));

/**
 * What is in more comes last and replaces an answer of the same channel. The snapshot differs from
 * the definition in its description and has no steps, which gives a comparison something to tell.
 */
const answers = (definition = workflow, more = {}) =>
  answersFor(definition, {
    'workflow:usage': () => usage,
    'workflow:history': () => Array.from({ length: 30 }, (_, index) => version(index)),
    'workflow:versionSnapshot': () => ({ ...definition, description: 'Other', steps: [] }),
    'secrets:list': () => secrets,
    ...more,
  });
/**
 * Has the same steps, but sets no description, contract or variables, and names no secrets.
 */
const bare = answersFor(invoices(steps), { 'workflow:usage': () => unused });
const agent = {
  id: 'a',
  providerName: 'OPENAI',
  apiProtocol: 'OPENAI_COMPATIBLE',
  hasApiKey: true,
  model: 'gpt-4o-mini',
  models: ['gpt-4o-mini'],
  active: true,
  purposes: [],
  modelClassifications: { 'gpt-4o-mini': ['general', 'coding'] },
  agenticPolicy: { approvalMode: 'auto' },
};
/**
 * The step's name is its id too, so two entries of one list need different names.
 */
const upgrade = (stepName, status, more = {}) => ({
  stepId: stepName,
  stepName,
  workflowId: 'other',
  workflowName: 'Close the month',
  pinnedVersion: '1.0.0',
  latestVersion: '1.2.0',
  status,
  changes: [],
  blockers: [],
  ...more,
});
/**
 * Returns the act and clicks nothing yet, so an entry can use it directly or as the first part of
 * a longer act.
 */
const tab = (name) => (page) => page.getByRole('tab', { name }).click();

export const address = '/workflows/look/edit';

export const looks = {
  details: { answers: answers(), act: tab('Details') },
  compared: {
    answers: answers(),
    // The versions are reached through the Details tab, so that has to open first. More than one
    // button may match, and first() settles on one.
    act: async (page) => {
      await tab('Details')(page);
      await page.getByRole('button', { name: 'Compare' }).first().click();
    },
  },
  locked: {
    answers: answers(workflow, {
      'marketplace:sourceLockInfo': () => ({ locked: true, itemId: 'x' }),
    }),
  },
  variables: { answers: answers(), act: tab('Variables') },
  'no-variables': { answers: bare, act: tab('Variables') },
  contract: { answers: answers(), act: tab('Contract') },
  'no-contract': { answers: bare, act: tab('Contract') },
  steps: { answers: answers() },
  text: {
    answers: answers(),
    act: async (page) => {
      // Without exact, a name also matches as a part of longer ones.
      await page.getByRole('button', { name: 'JSON', exact: true }).click();
      await page.waitForTimeout(500);
    },
  },
  invalid: {
    answers: answers(invoices([sampleStep('Call it', 'HTTP_REQUEST')])),
    // The step was given no inputs, and the errors are asked for by hand.
    act: async (page) => {
      await page.getByRole('button', { name: 'Validate' }).click();
    },
  },
  components: {
    answers: answers(workflow, {
      'workflow:componentUpgrades': () => [
        upgrade('Book it', 'compatible', { changes: ['New output "total".'] }),
        upgrade('Tell the bank', 'breaking', { blockers: ['Input "account" is required now.'] }),
        upgrade('Archive', 'missing', {
          latestVersion: '',
          blockers: ['The referenced workflow no longer exists.'],
        }),
        upgrade('Report', 'current'),
      ],
    }),
    // The entry is in a menu, so the menu has to open before it can be found.
    act: async (page) => {
      await page.getByRole('button', { name: 'More for the steps' }).click();
      await page.getByRole('menuitem', { name: 'Review components' }).click();
    },
  },
  improved: {
    answers: answers(
      { ...workflow, steps: workflow.steps.slice(0, 1) },
      {
        'provider:list': () => [agent],
        'workflow:refine': () => ({ ...workflow, workflowVersion: '1.4.3' }),
      },
    ),
    // The workflow opens with one step and the answer brings all three. Waiting for the notice
    // keeps the act from ending before the update is in.
    act: async (page) => {
      await page.getByRole('button', { name: 'Improve with AI' }).click();
      await page.getByText('Add a final notification').click();
      await page.getByRole('button', { name: 'Update with AI' }).click();
      await page.getByText('AI update applied').waitFor();
    },
  },
  security: { answers: answers(), act: tab('Security') },
  'no-secrets': { answers: bare, act: tab('Security') },
  gone: { answers: answersFor(null) },
};
