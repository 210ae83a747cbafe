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
const lane = (id, steps) => ({ id, label: id, kind: 'else', steps });

const steps = [
  step('render', 'Write the monthly report', 'TEMPLATE_RENDER'),
  step('fetch', 'Fetch new invoices', 'HTTP_REQUEST', { order: 2 }),
  step('large', 'Is it a large one?', 'CONDITION', {
    order: 3,
    branches: [lane('a', [step('tell', 'Tell the team', 'NOTIFICATION', { enabled: false })])],
  }),
];

const workflow = (list) => ({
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
  steps: list,
});

const fixture = {
  input: { message: 'Report for May', params: { month: '2027-05' } },
  results: { invoices: [{ id: 'A-1', total: 120 }] },
  pinnedOutput: { report: '# May\n\nOne invoice.', count: 2, old: true },
  updatedAt: '2027-01-01T00:00:00.000Z',
};
const run = (index) => ({
  taskId: `t${index}`,
  taskName: `Invoices of week ${index}`,
  taskStatus: 'COMPLETED',
  attempt: 1,
  stepStatus: index % 4 === 3 ? 'FAILED' : 'SUCCEEDED',
  completedAt: index === 2 ? null : `2027-05-0${index}T14:05:00.000Z`,
});
const succeeded = {
  mode: 'executed',
  status: 'succeeded',
  outputs: { report: '# May\n\nOne invoice.', count: 1, total: { sum: 120, currency: 'EUR' } },
  logs: ['INFO Rendered 1 template', 'DEBUG report: 18 characters'],
  durationMs: 12,
};
const failed = {
  ...succeeded,
  status: 'failed',
  outputs: {},
  error: 'The template ends within a block. Close {% if %} with {% endif %}.',
};

const answers = {
  'workflow:list': () => [],
  'secrets:list': () => [],
  'integrations:list': () => [],
  'integrations:connectorProvenanceList': () => [],
  'workflow:validate': () => ({ valid: true, errors: [] }),
  'apps:templates:list': () => [],
  'connectors:list': () => [],
  'connectors:tools': () => [],
  'dataSources:list': () => [],
  'workflow:get': () => workflow(steps),
  'workflow:debugList': () => ({ render: fixture }),
  'workflow:debugHistory': () => [1, 2, 3, 4].map(run),
  'workflow:debugPreview': () => succeeded,
};

export const address = '/workflows/look/edit?tab=steps';

const open = async (page) => {
  await page.getByRole('button', { name: 'Test & Debug' }).click();
  await page.waitForSelector('qx-workflow-debugger .columns');
};
const runStep = async (page) => {
  await open(page);
  await page.getByRole('button', { name: 'Run isolated preview' }).click();
};

export const looks = {
  opened: { answers, act: open },
  compared: { answers, act: runStep },
  failed: { answers: { ...answers, 'workflow:debugPreview': () => failed }, act: runStep },
  empty: {
    answers: {
      ...answers,
      'workflow:get': () => workflow([]),
      'workflow:debugList': () => ({}),
      'workflow:debugHistory': () => [],
    },
    act: open,
  },
  many: {
    answers: {
      ...answers,
      'workflow:get': () =>
        workflow(
          Array.from({ length: 500 }, (_, index) =>
            step(`s${index}`, `Step number ${index + 1}`, 'LOG_OUTPUT', { order: index + 1 }),
          ),
        ),
    },
    act: open,
  },
};
