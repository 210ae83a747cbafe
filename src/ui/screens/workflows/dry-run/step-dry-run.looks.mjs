const step = (id, name, type, inputs = {}) => ({
  id,
  name,
  type,
  description: '',
  order: 1,
  enabled: true,
  timeoutSeconds: 300,
  continueOnFailure: false,
  inputs,
  outputs: {},
  metadata: {},
});
const templates = [{ id: 't', template: '# {{ input.message }}', format: 'markdown' }];
const steps = {
  render: step('s', 'Write the report', 'TEMPLATE_RENDER', { templates }),
  fetch: step('s', 'Fetch new invoices', 'HTTP_REQUEST', { method: 'GET', url: '' }),
};
const workflow = (opened) => ({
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
  contract: { inputs: [{ key: 'month', type: 'string' }], outputs: [] },
  variables: {},
  steps: [opened, step('last', 'Note it', 'LOG_OUTPUT')],
});
const preview = {
  mode: 'executed',
  status: 'succeeded',
  outputs: { document: '# May' },
  logs: ['INFO Rendered 1 template'],
  durationMs: 12,
};
const fixture = { input: { message: 'May' }, results: {}, pinnedOutput: { document: '# May' } };
const answers = (opened) => ({
  'workflow:list': () => [],
  'secrets:list': () => [],
  'integrations:list': () => [],
  'integrations:connectorProvenanceList': () => [],
  'workflow:validate': () => ({ valid: true, errors: [] }),
  'apps:templates:list': () => [],
  'connectors:list': () => [],
  'connectors:tools': () => [],
  'dataSources:list': () => [],
  'workflow:get': () => workflow(opened),
  'workflow:debugList': () => ({ s: fixture }),
  'workflow:debugPreview': () => preview,
});

export const address = '/workflows/look/edit?tab=steps';

const open = async (page, name) => {
  await page.getByText(name).first().hover();
  await page.getByRole('button', { name: 'Try this step' }).click();
};

export const looks = {
  opened: {
    answers: answers(steps.render),
    act: (page) => open(page, steps.render.name),
  },
  ran: {
    answers: answers(steps.render),
    async act(page) {
      await open(page, steps.render.name);
      // By key: in the smallest window, the button is below the fold.
      await page.getByRole('button', { name: 'Run node safely' }).press('Enter');
    },
  },
  refused: {
    answers: answers(steps.fetch),
    async act(page) {
      await open(page, steps.fetch.name);
      await page.getByRole('button', { name: 'Test step' }).click();
    },
  },
};
