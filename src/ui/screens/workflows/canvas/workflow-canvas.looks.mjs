const step = (id, name, type, more = {}) => ({
  id,
  name,
  type,
  description: '',
  order: 1,
  enabled: true,
  timeoutSeconds: 300,
  continueOnFailure: false,
  inputs: {},
  outputs: {},
  metadata: {},
  ...more,
});
const numbered = (steps) => steps.map((each, index) => ({ ...each, order: index + 1 }));
const lane = (id, label, kind, steps = []) => ({ id, label, kind, steps: numbered(steps) });

const workflow = (steps) => ({
  id: 'look',
  name: 'Invoices',
  description: '',
  category: 'General',
  schemaVersion: '1.0.0',
  workflowVersion: '1.0.0',
  enabled: true,
  createdAt: '2027-01-01T00:00:00.000Z',
  updatedAt: '2027-01-01T00:00:00.000Z',
  maxRetries: 3,
  continueOnFailure: false,
  executionMode: 'SEQUENTIAL',
  timeoutMinutes: 120,
  notifications: { onStart: false, onSuccess: true, onFailure: true, channels: [] },
  contract: { inputs: [], outputs: [] },
  variables: {},
  steps: numbered(steps),
});

const branching = workflow([
  step('fetch', 'Fetch new invoices', 'HTTP_REQUEST'),
  step('read', 'Read amounts and dates out of every attached document', 'STRUCTURED_EXTRACT'),
  step('large', 'Is it a large one?', 'CONDITION', {
    dependsOn: ['read'],
    branches: [
      lane('yes', 'Above 10,000', 'when', [
        step('ask', 'Ask the accountant', 'NOTIFICATION'),
        step('wait', 'Wait a day', 'DELAY', { enabled: false }),
      ]),
      lane('no', '', 'else', [step('book', 'Book it', 'TABLE_TRANSFORM')]),
    ],
  }),
  step('each', 'For each line', 'LOOP_STEPS', {
    loopBody: [step('note', 'Note the line', 'VARIABLE_SET')],
  }),
  step('kind', 'Which kind?', 'SWITCH', {
    branches: [lane('a', 'Travel', 'when'), lane('b', 'Food', 'when'), lane('c', '', 'else')],
  }),
  step('report', 'Write the report', 'TEMPLATE_RENDER'),
]);

const types = ['HTTP_REQUEST', 'AI_TRANSFORM', 'VARIABLE_SET', 'TABLE_TRANSFORM', 'NOTIFICATION'];
const long = workflow(
  Array.from({ length: 500 }, (_, index) =>
    step(`s${index}`, `Step number ${index + 1}`, types[index % types.length]),
  ),
);

const showing = (definition) => ({
  'workflow:get': () => definition,
  'workflow:list': () => [],
  'workflow:validate': () => ({ valid: true, errors: [] }),
  'workflow:history': () => [],
  'workflow:usage': () => ({ workflowId: 'look', total: 0 }),
  'secrets:list': () => [],
  'dataSources:list': () => [],
  'marketplace:sourceLockInfo': () => null,
});

export const address = '/workflows/look/edit';

/** On the tab of the steps. */
const onCanvas = (definition, act) => ({
  answers: showing(definition),
  act: async (page) => {
    await page.getByRole('tab', { name: /Steps/ }).click();
    await page.waitForTimeout(300);
    await act?.(page);
  },
});

export const looks = {
  empty: onCanvas(workflow([])),
  branches: onCanvas(branching),
  overview: onCanvas(branching, async (page) => {
    for (let press = 0; press < 5; press += 1) await page.getByLabel('Zoom out').click();
  }),
  open: onCanvas(branching, (page) => page.getByText('Fetch new invoices').first().click()),
  long: onCanvas(long),
};
