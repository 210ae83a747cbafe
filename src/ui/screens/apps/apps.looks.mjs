/**
 * Supplies the made-up data and page actions that put the apps screen into its various looks, from
 * an empty list to a failed run. The answers are objects of functions keyed by channel name, and
 * they are built in layers: list() gives the basis, while runs() and written() spread it and add
 * or replace channels. Records refer to each other by ids computed from their index, so the moduli
 * and the lengths of the lists have to agree. A look pairs such answers with an optional act,
 * which drives the page by the labels a user sees.
 */
const APPS = [
  [
    'Triage the support inbox',
    'Sorts new messages by how urgent they are, and drafts an answer to each.',
  ],
  ['Invoice from an order', 'Makes a PDF invoice of an order, checks the sums and files it.'],
  ['Contract check', 'Reads a contract and lists what differs from our terms.'],
  [
    'Summarise the week for the board, with figures of all regions and a comparison to last year',
    'Collects the numbers of all regions, compares them to those of last year, explains what stands out, and writes a summary of two pages that the board can read on the way to the meeting.',
  ],
  ['Onboarding', ''],
  ['Price list in three languages', 'Translates a price list and keeps its layout.'],
  ['إعداد عرض سعر', 'يكتب عرض سعر من طلب العميل.'],
  ['Meeting notes', 'Turns a recording into decisions and next steps.'],
];
/**
 * The position in this list makes the id: the first is C0 and the last C5. The long last name
 * tries out how chips and cells cope with width.
 */
const CATEGORIES = [
  'Support',
  'Finance',
  'Legal',
  'People',
  'Sales',
  'Everything that customs wants',
];
/**
 * Picked by index modulo 4, so the apps 1, 5, 9 and so on have a last run that failed.
 */
const STATUSES = ['COMPLETED', 'FAILED', 'COMPLETED', 'EXECUTING'];

/**
 * The key serves as id too. What is passed in more comes last and so replaces the defaults, as
 * with required and width.
 */
const field = (key, label, type, more) => ({
  id: key,
  key,
  label,
  type,
  required: false,
  width: 'full',
  ...more,
});
/**
 * Shared by the listed apps and by the generated form. open() waits for the label "Customer", so
 * renaming that field would leave it waiting until it times out.
 */
const formFields = [
  field('customer', 'Customer', 'text', { required: true, width: 'half' }),
  field('day', 'Due on', 'date', { width: 'half' }),
  field('tone', 'Tone', 'button-group', {
    options: ['Friendly', 'Formal', 'Short'],
    defaultValue: 'Friendly',
  }),
  field('order', 'Order', 'textarea', {
    required: true,
    helpText: 'As it came: an e-mail, a list, notes from a call.',
  }),
  field('items', 'Items', 'array', {
    itemFields: [
      field('product', 'Product', 'text', { width: 'half' }),
      field('amount', 'Amount', 'number', { width: 'half' }),
    ],
    initialItems: 2,
  }),
];

/**
 * Builds one app from its index alone, so that the same index gives the same record wherever it is
 * used. The different moduli spread the special cases: app-4 has neither form nor category, app-5
 * is disabled, and app-6 is tied to wf-6, the disabled workflow.
 */
const app = (index) => {
  // After eight apps the texts start again. Index 9 takes those of index 1 and becomes "Invoice
  // from an order 9", which keeps the names distinct.
  const [name, description] = APPS[index % APPS.length];
  return {
    id: `app-${index}`,
    name: name + (index < APPS.length ? '' : ` ${index}`),
    description,
    workflowId: `wf-${index % 7}`,
    formId: index % 9 === 4 ? null : `form-${index % 5}`,
    templateId: null,
    enabled: index % 6 !== 5,
    category: index % 5 === 4 ? null : `C${index % CATEGORIES.length}`,
    formFields,
    template: { format: 'markdown', content: '' },
    formLayout: { mode: 'default', orientation: 'horizontal', sections: [] },
    previewMode: 'default',
    previewFormat: 'auto',
    createdAt: '2027-01-01T08:00:00.000Z',
    updatedAt: new Date(Date.UTC(2027, 2, 5) - index * 40_000_000).toISOString(),
  };
};
/**
 * Returns a function, not the array, because an answer is called when it is asked for. Every call
 * therefore makes new records, and a length of 0 gives an empty array.
 */
const many = (length, make) => () => Array.from({ length }, (_, index) => make(index));
/**
 * Only the apps and their run counts follow the length. The 5 forms and 7 workflows match the
 * index % 5 and index % 7 in app(), and they are there even for list(0). Run counts climb by 37
 * and wrap at 1300: app-35 has 1295 and app-36 has 32.
 */
const list = (length) => ({
  'apps:list': many(length, app),
  'apps:forms:list': many(5, (index) => ({
    id: `form-${index}`,
    name: `${APPS[index][0]} form`,
    enabled: true,
  })),
  'apps:categories:list': many(CATEGORIES.length, (index) => ({
    id: `C${index}`,
    name: CATEGORIES[index],
  })),
  'apps:runStats': many(length, (index) => ({
    appId: `app-${index}`,
    runCount: (index * 37) % 1300,
    lastRunAt: '2027-03-04T08:00:00.000Z',
    lastStatus: STATUSES[index % STATUSES.length],
  })),
  'workflow:list': many(7, (index) => ({
    id: `wf-${index}`,
    name: `${APPS[index][0]} workflow`,
    enabled: index !== 6,
    updatedAt: '2027-01-01T08:00:00.000Z',
  })),
});

/**
 * Belongs to app-1, the app that open() runs. Only a COMPLETED run gets a completion time; the
 * fields in more come last and win.
 */
const run = (id, status, more) => ({
  id,
  name: 'Invoice from an order submission',
  status,
  input: { appId: 'app-1' },
  createdAt: '2027-03-04T08:00:00.000Z',
  updatedAt: '2027-03-04T08:01:00.000Z',
  completedAt: status === 'COMPLETED' ? '2027-03-04T08:01:00.000Z' : null,
  errorMessage: null,
  source: 'app',
  ...more,
});
/**
 * Tied to the task "now", so the running look needs a run with just that id. The order also makes
 * the id, so it must differ between steps.
 */
const step = (order, stepName, status) => ({
  id: `s${order}`,
  taskId: 'now',
  stepName,
  status,
  order,
  attempt: 1,
  stepType: 'AI_PROMPT_ANALYSIS',
});
/**
 * The prices are those of the whole line: 480.00 and 620.00 make the total of 1,100.00.
 */
const RESULT = `# Invoice 2027-118

**Customer:** Almond & Sons

| Item | Amount | Price |
| --- | ---: | ---: |
| Chair | 4 | 480.00 |
| Desk | 1 | 620.00 |

Total: **1,100.00**, due on April 4.
`;
/**
 * Passed on as an answer itself, hence a function. The two documents differ in format, and the
 * markdown one ends in an image from another host.
 */
const documents = () => [
  {
    path: 'invoice.md',
    content: `${RESULT}\n\n![Chart](https://charts.example/1.png)`,
    format: 'markdown',
  },
  { path: 'order.json', content: '{"items":2}', format: 'json' },
];
/**
 * Built once and shared by several looks; they spread it and do not write to it.
 */
const full = list(1000);
/**
 * Takes the runs in the order in which they are to be answered. Called without any, it answers an
 * empty list, as the run look wants.
 */
const runs = (...all) => ({
  ...full,
  'apps:runs': () => all,
  'task:outputs': documents,
});
/**
 * Name matching goes by substring, so "Invoice from an order 9" would match as well; first() picks
 * one. Waiting for the field shows that the form is there, and the fixed pause gives what loads
 * beside it time to settle.
 */
const open = async (page) => {
  await page.getByRole('button', { name: 'Run Invoice from an order' }).first().click();
  await page.getByLabel('Customer').waitFor();
  await page.waitForTimeout(1500);
};

/**
 * The one provider answered to the generate dialog. The model name stands in three places, and
 * modelClassifications is keyed by it, so change them together.
 */
const agent = {
  id: 'openai',
  providerName: 'OPENAI',
  hasApiKey: true,
  model: 'gpt-5.1',
  models: ['gpt-5.1'],
  modelClassifications: { 'gpt-5.1': ['general'] },
  active: true,
};

/**
 * Answers a whole generation: no questions to clarify, then a bundle of app, form and workflow.
 * Only the text of the notification step varies, and it decides whether its placeholders fit the
 * form. The steps take their name as id and are numbered from 1.
 */
const written = (message) => ({
  ...list(3),
  'provider:list': () => [agent],
  'mentions:catalog': () => [],
  'apps:app:clarify': () => ({ questions: [] }),
  'apps:app:generate': () => ({
    app: {
      name: 'Offer from a list of positions',
      description: 'Writes an offer with a table of all positions, and files it as a PDF.',
      previewMode: 'result',
      previewFormat: 'html',
    },
    form: { id: 'form', name: 'Offer', description: '', fields: formFields, layout: null },
    workflow: {
      id: 'offer',
      name: 'Write an offer',
      schemaVersion: '1.0.0',
      workflowVersion: '1.0.0',
      steps: [
        ['Write a friendly introduction', 'AI_TRANSFORM', { prompt: 'Greet {{ customer }}' }],
        ['Say that it is done', 'NOTIFICATION', { channels: ['desktop'], message }],
      ].map(([name, type, inputs], index) => ({ id: name, name, type, order: index + 1, inputs })),
    },
  }),
});

/**
 * Goes through the dialog in its order: open it, take the example that starts with "Invoice
 * generator", generate, and wait for the review. The first name has to be exact, since "Generate"
 * is also part of "Generate app".
 */
const generate = async (page) => {
  await page.getByRole('button', { name: 'Generate', exact: true }).click();
  await page.getByRole('button', { name: 'Invoice generator' }).click();
  await page.getByRole('button', { name: 'Generate app' }).click();
  await page.getByRole('button', { name: 'Create App' }).waitFor();
};

/**
 * The path at which the looks of this module are taken.
 */
export const address = '/apps';

/**
 * The looks written and faulty differ only in the message: the first uses customer, a key of the
 * form, while the second asks for a client, which the form does not have. The looks split and
 * formOnly replace the app list with app(1) alone, since open() needs just that app. The
 * replacement must stand after the spread, or the thousand apps would win.
 */
export const looks = {
  content: { answers: full },
  few: { answers: list(3) },
  table: {
    answers: full,
    // Switches from the cards to the table before selecting, so that the selected state is seen
    // there.
    act: async (page) => {
      await page.getByRole('button', { name: 'Table' }).click();
      await page.getByLabel('Select Contract').first().click();
    },
  },
  empty: { answers: list(0) },
  written: { answers: written('The offer for {{ customer }} is ready.'), act: generate },
  faulty: { answers: written('{{ results.offer }} for {{ input.params.client }}'), act: generate },
  run: { answers: runs(), act: open },
  result: {
    answers: runs(run('b', 'COMPLETED'), run('a', 'COMPLETED')),
    act: open,
  },
  running: {
    answers: {
      ...runs(
        run('now', 'EXECUTING', { createdAt: '2027-03-05T08:00:00.000Z' }),
        run('a', 'COMPLETED'),
      ),
      'task:steps': () => [
        step(1, 'Read the order', 'SUCCEEDED'),
        step(2, 'Check the sums', 'RUNNING'),
        step(3, 'Write the invoice', 'PENDING'),
      ],
    },
    act: open,
  },
  failed: {
    answers: runs(
      run('now', 'FAILED', {
        createdAt: '2027-03-05T08:00:00.000Z',
        errorMessage: 'The price list could not be reached. Check the connector "Prices".',
      }),
    ),
    act: open,
  },
  // The form itself has a place for the result.
  split: {
    answers: {
      ...runs(run('b', 'COMPLETED'), run('now', 'FAILED', { errorMessage: 'No paper.' })),
      'apps:list': () => [
        { ...app(1), formLayout: { mode: 'split', orientation: 'horizontal', sections: [] } },
      ],
    },
    act: open,
  },
  formOnly: {
    answers: {
      ...runs(run('now', 'EXECUTING')),
      'apps:list': () => [{ ...app(1), previewMode: 'none' }],
    },
    act: open,
  },
};
