/**
 * Describes the states in which the areas of the form builder can be looked at. Each entry of
 * looks pairs answers, a map from channel names to functions that return canned data, with act,
 * which clicks through the page until the wanted area shows. The helpers build the fields, the
 * layout and the one stored app, so an entry states just what sets it apart. Ids and labels tie
 * these parts together: a renamed field, section or rule has to be renamed in the layout and in
 * the clicks as well.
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
 * The two items fill different properties, so both a sparse and a richly described entry show. The
 * items look finds the second one by its title.
 */
const ITEMS = [
  { id: 'plain', title: 'Plain', description: 'Black on white', body: '<h1>{{ customer }}</h1>' },
  { id: 'warm', title: 'Warm', category: 'Seasons', tags: ['red', 'yellow'], badge: 'New' },
];
/**
 * The source reaches the design field alone, which lets a look swap the catalog and keep the other
 * fields. Section names and the calculation id refer to entries of LAYOUT.
 */
const fields = (source = { type: 'inline', items: ITEMS }) => [
  field('customer', 'Customer', 'text', { required: true, section: 'who' }),
  field('day', 'Valid until', 'date', { section: 'who' }),
  field('tone', 'Tone', 'select', {
    options: ['friendly', 'formal'],
    optionLabels: ['Friendly', 'Formal'],
    section: 'words',
    validation: [{ id: 'v', type: 'required' }],
  }),
  field('net', 'Net price', 'number'),
  field('tax', 'Tax', 'number'),
  field('total', 'Total', 'number', { calculationId: 'c', readOnly: true }),
  field('discount', 'Has a discount', 'checkbox'),
  field('design', 'Design', 'catalog', { catalog: { source } }),
];
/**
 * The first rule mixes a fixed value, a comparison with another field and a date, and its actions
 * target fields as well as a section. The second is disabled and has no action. The section
 * "words" names no page, unlike "who".
 */
const LAYOUT = {
  mode: 'split',
  orientation: 'horizontal',
  sections: [
    { id: 'who', title: 'For whom', page: 'one', appearance: 'card' },
    { id: 'words', title: 'How it reads', description: 'Words and length' },
  ],
  pages: [
    { id: 'one', title: 'The offer' },
    { id: 'two', title: 'A last look', review: true },
  ],
  rules: [
    {
      id: 'r1',
      name: 'Formal offers name a day',
      enabled: true,
      when: {
        operator: 'and',
        conditions: [
          { id: 'c1', fieldId: 'tone', operator: 'equals', value: 'formal' },
          { id: 'c2', fieldId: 'net', operator: 'greater-than', compareFieldId: 'tax' },
          { id: 'c3', fieldId: 'day', operator: 'greater-than', value: '2027-01-31' },
        ],
      },
      actions: [
        { id: 'a1', type: 'require', target: 'field', targetId: 'day' },
        { id: 'a2', type: 'set-value', target: 'field', targetId: 'discount', value: true },
        { id: 'a3', type: 'hide', target: 'section', targetId: 'words' },
      ],
    },
    {
      id: 'r2',
      name: 'Rule 2',
      enabled: false,
      when: { operator: 'or', conditions: [{ id: 'c1', fieldId: 'customer', operator: 'empty' }] },
      actions: [],
    },
  ],
  calculations: [
    {
      id: 'c',
      name: 'Total',
      targetFieldId: 'total',
      operation: 'sum',
      sourceFieldIds: ['net', 'tax'],
      precision: 2,
    },
  ],
};

/**
 * A fixed time keeps the looks the same from one run to the next.
 */
const TIME = '2027-01-01T08:00:00.000Z';
/**
 * The app has no formId and the list of forms is empty, so its fields and layout come from the app
 * record itself. Its id has to match the one in address.
 */
const stored = (formFields, formLayout = LAYOUT) => ({
  'apps:list': () => [
    {
      id: 'look',
      name: 'Offer from a list of positions',
      description: '',
      workflowId: 'w1',
      formId: null,
      templateId: null,
      enabled: true,
      category: null,
      formFields,
      template: { format: 'markdown', content: '' },
      formLayout,
      previewMode: 'result',
      previewFormat: 'auto',
      createdAt: TIME,
      updatedAt: TIME,
    },
  ],
  'apps:forms:list': () => [],
  'apps:categories:list': () => [],
  'workflow:list': () => [{ id: 'w1', name: 'Write an offer', enabled: true, updatedAt: TIME }],
  'connectors:list': () => [{ id: 'shop', name: 'Shop', source: 'database' }],
  'connectors:tools': () => [{ name: 'read_rows', permission: 'read' }],
  'apps:template-collections': () => [{ name: 'Letters', count: 3 }],
});

/**
 * Returns the function that act expects. The builder tab is opened first, since the tabs of the
 * areas belong to it.
 */
const area = (name) => async (page) => {
  await page.getByRole('tab', { name: 'Form Builder' }).click();
  await page.getByRole('tab', { name }).click();
};
/**
 * "Expand Design" is built from the label of the catalog field. The last step aligns the top of
 * the settings with the view.
 */
const design = async (page) => {
  await area('Fields')(page);
  await page.getByRole('button', { name: 'Expand Design' }).click();
  await page.getByText('Picker source').scrollIntoViewIfNeeded();
  await page.locator('qx-catalog-settings').evaluate((element) => element.scrollIntoView());
};
const ONE = [field('customer', 'Customer', 'text')];
/**
 * Neither pages nor rules nor calculations are given, which shows the areas with nothing set up.
 */
const BARE = { mode: 'default', orientation: 'horizontal', sections: [] };

export const address = '/apps/look/edit';

/**
 * Some entries are broken on purpose: validation repeats the id and key "tone", and browsing names
 * a collection "Gone" while the canned list knows just "Letters".
 */
export const looks = {
  layout: { answers: stored(fields()), act: area('Layout') },
  sections: {
    answers: stored(fields()),
    act: async (page) => {
      await area('Layout')(page);
      await page.getByText('Form Sections & Steps').evaluate((title) => title.scrollIntoView());
    },
  },
  logic: {
    answers: stored(fields()),
    act: async (page) => {
      await area('Logic')(page);
      await page.getByRole('button', { name: 'Formal offers name a day' }).first().click();
    },
  },
  validation: {
    answers: stored([...fields(), field('tone', 'Tone again', 'radio')]),
    act: area('Validation'),
  },
  bare: { answers: stored(ONE, BARE), act: area('Layout') },
  'bare-logic': { answers: stored(ONE, BARE), act: area('Logic') },
  items: {
    answers: stored(fields()),
    act: async (page) => {
      await design(page);
      await page.getByRole('button', { name: 'Warm', exact: true }).first().click();
    },
  },
  connector: {
    answers: stored(fields({ type: 'connector', connectorId: 'shop', toolName: 'read_rows' })),
    act: design,
  },
  browsing: {
    answers: stored(fields({ type: 'templates', collection: 'Gone' })),
    act: async (page) => {
      await design(page);
      await page.locator('qx-catalog-browsing').evaluate((element) => element.scrollIntoView());
    },
  },
};
