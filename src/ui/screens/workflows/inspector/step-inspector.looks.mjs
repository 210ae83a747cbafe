/*
 * Describes one look of the workflow editor for each kind of step in `steps`. Each look pairs
 * canned answers for the app's requests with an `act` that clicks the step's name to open it. Ids
 * tie the two together: what a step refers to, such as a data source or a webhook, has to exist
 * under the same id in the answers.
 */
import { sampleStep } from '#shared/workflow/samples';

import { answersFor, invoices } from '../editor/editor-answers.mjs';

/**
 * The fixed id 's' is enough because a look contains only one of these steps. `more` is spread
 * last and can replace the three retries.
 */
const step = (name, type, inputs, more = {}) =>
  sampleStep('s', type, inputs, { name, retryCount: 3, ...more });

const rules = {
  match: 'all',
  rules: [{ variable: 'results.total', operator: 'greaterThan', value: '100' }],
};
const lane = (id, label, kind) => ({
  id,
  label,
  kind,
  steps: [],
  ...(kind === 'when' && { condition: rules }),
});
/**
 * The number keeps ids and output keys apart: tab(2) gives "template-2" and "report2". `more`
 * comes last and wins over the defaults.
 */
const tab = (number, more = {}) => ({
  id: `template-${number}`,
  templateId: '',
  template: '# {{ task.name }}\n\n{{ results.summary }}\n',
  format: 'markdown',
  outputKey: `report${number}`,
  outputPath: '',
  ...more,
});

/**
 * The keys become the names of the looks, and two of them, 'database' and 'notification', are
 * asked for by name below.
 */
const steps = {
  http: step('Fetch new invoices', 'HTTP_REQUEST', {
    sourceMode: 'manual',
    method: 'GET',
    url: 'https://api.example.com/invoices',
  }),
  condition: step(
    'Is it a large one?',
    'CONDITION',
    {},
    {
      branches: [lane('a', 'True', 'when'), lane('b', 'Else', 'else')],
    },
  ),
  switch: step(
    'Which kind?',
    'SWITCH',
    {},
    {
      branches: [
        lane('a', 'Travel', 'when'),
        lane('b', 'Food', 'when'),
        lane('c', 'Default', 'else'),
      ],
    },
  ),
  templates: step('Write the report', 'TEMPLATE_RENDER', {
    templates: [tab(1), tab(2, { templateId: 't1', format: 'html' }), tab(3, { format: 'csv' })],
  }),
  notification: step('Tell the team', 'NOTIFICATION', {
    channels: ['desktop', 'slack'],
    targets: ['w1'],
    message: '{{ task.name }} is done.',
  }),
  database: step('Read open orders', 'DATABASE_FETCH', {
    connectionId: 'd1',
    table: 'public.orders',
    filters: '[]',
    limit: '500',
  }),
  swarm: step('Discuss the offer', 'SWARM_ORCHESTRATION', {
    agents: JSON.stringify([
      { name: 'Researcher', instructions: 'Gather the facts.' },
      { name: 'Critic', instructions: 'Look for gaps.' },
    ]),
    mode: 'parallel',
  }),
  coding: step('Build it', 'AGENTIC_CODING', { goal: 'Add a search field.' }),
  connector: step('Ask the tracker', 'MCP_TOOL', { connectorId: '', toolName: '' }),
};

const column = (name) => ({ name });
/** The look of the window comes from its address, so that these are enough. */
const settings = {
  email: null,
  slack: null,
  emailProviders: [],
  webhookProviders: [
    { id: 'w1', name: 'Office chat', type: 'slack', enabled: true, hasUrl: true },
    { id: 'w2', name: 'Pager', type: 'webhook', enabled: true, hasUrl: true },
  ],
};
/**
 * 't1' is the template of the second tab and 'd1' the connection of the database step, so renaming
 * one here breaks the reference there.
 */
const answers = {
  'apps:templates:list': () => [{ id: 't1', name: 'Letterhead', template: { format: 'html' } }],
  'dataSources:list': () => [
    { id: 'd1', name: 'Shop', engine: 'postgres', host: 'db.example.com', readOnly: true },
  ],
  'dataSources:introspect': () => [
    { schema: 'public', table: 'orders', columns: ['id', 'status', 'total'].map(column) },
  ],
};

/** Saved steps for databases open as connector tools, so that one has to be made here. */
async function chooseDatabase(page) {
  // The field name must match exactly, while an option is found by a pattern and the first hit is
  // taken.
  const choose = async (field, option) => {
    await page.getByRole('combobox', { name: field, exact: true }).click();
    await page.getByRole('option', { name: option }).first().click();
  };
  // The order matters: the type brings up the field for the data source, and the tables on offer
  // are those of the chosen source.
  await choose('Type', /Fetch/);
  await choose('Data source', /Shop/);
  await choose('Table', /orders/);
}

export const address = '/workflows/look/edit?tab=steps';

/**
 * A second step stands beside the opened one in every look. Only the notification look replaces
 * the settings, as its target 'w1' is one of their webhooks.
 */
export const looks = Object.fromEntries(
  Object.entries(steps).map(([name, opened]) => [
    name,
    {
      answers: answersFor(invoices([opened, sampleStep('Note it', 'LOG_OUTPUT')]), {
        ...answers,
        ...(name === 'notification' && { 'settings:get': () => settings }),
      }),
      act: async (page) => {
        await page.getByText(opened.name).first().click();
        // Has to follow the click, since the fields that it fills are in the opened card.
        if (name === 'database') await chooseDatabase(page);
      },
    },
  ]),
);
