const step = (id, type, inputs) => ({
  id,
  name: id,
  type,
  description: '',
  order: 1,
  enabled: true,
  timeoutSeconds: 300,
  continueOnFailure: false,
  inputs,
  outputs: { resultKey: id },
  metadata: {},
});

const answers = {
  'workflow:get': () => ({
    id: 'look',
    name: 'Invoices',
    description: '',
    category: 'General',
    schemaVersion: '1.0.0',
    workflowVersion: '1.4.2',
    enabled: true,
    createdAt: '2027-01-01T00:00:00.000Z',
    updatedAt: '2027-01-01T00:00:00.000Z',
    maxRetries: 3,
    continueOnFailure: false,
    executionMode: 'SEQUENTIAL',
    timeoutMinutes: 120,
    notifications: { onStart: false, onSuccess: true, onFailure: true, channels: [] },
    contract: { inputs: [], outputs: [] },
    variables: { region: 'riyadh_central' },
    steps: [step('invoices', 'HTTP_REQUEST', {}), step('report', 'TEMPLATE_RENDER', {})],
  }),
  'workflow:list': () => [],
  'secrets:list': () => [],
  'dataSources:list': () => [],
  'marketplace:sourceLockInfo': () => null,
};

const open = (page) => page.getByRole('button', { name: 'Expression Sandbox' }).click();
const type = (label, text) => async (page) => {
  await open(page);
  await page.getByLabel(label).fill(text);
};

export const address = '/workflows/look/edit';

export const looks = {
  opened: { answers, act: open },
  data: {
    answers,
    act: async (page) => {
      await open(page);
      await page.getByRole('button', { name: 'Previous Step Output' }).click();
    },
  },
  refused: { answers, act: type('Expression to preview', '{{ results.invoices > 1 }}') },
  'no-json': { answers, act: type('Sample context as JSON', '{ "input": ') },
  long: {
    answers,
    act: async (page) => {
      const words = { text: 'word '.repeat(100_000) };
      await type('Sample context as JSON', JSON.stringify({ results: words }))(page);
      await page.getByLabel('Expression to preview').fill('{{ results }}');
    },
  },
};
