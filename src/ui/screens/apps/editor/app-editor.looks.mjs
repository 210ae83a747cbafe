/**
 * Describes the states in which the app editor is to be looked at. Each entry of `looks` pairs
 * fake answers for the channels with an optional `act`, which clicks the page into the wanted
 * state once `address` is open. `stored` builds the answers around one app and its form, so the
 * entries differ mainly in the fields they pass and the clicks they make. This helper fills in
 * what the fields have in common, and `more` is spread last so that it can override any of it.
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
 * A mix of field types and widths, with one list that has fields of its own and one very long
 * label. The `section` of the first two has to match the id in `layout` below.
 */
const FIELDS = [
  field('customer', 'Customer', 'text', { required: true, width: 'half', section: 'who' }),
  field('day', 'Valid until', 'date', { width: 'half', section: 'who' }),
  field('tone', 'Tone', 'button-group', {
    options: ['friendly', 'formal'],
    optionLabels: ['Friendly', 'Formal'],
    defaultValue: 'friendly',
  }),
  field('items', 'Positions', 'array', {
    itemFields: [
      field('product', 'Product', 'text', { width: 'half', required: true }),
      field('amount', 'Amount', 'number', {
        width: 'quarter',
        validation: [{ id: 'v', type: 'min', value: 1 }],
      }),
      field('unit', 'Unit', 'select', { width: 'quarter', options: ['piece', 'hour'] }),
    ],
    initialItems: 2,
  }),
  field('notes', 'What else the customer has to know before anything is delivered', 'textarea'),
];
const layout = {
  mode: 'default',
  orientation: 'horizontal',
  sections: [{ id: 'who', title: 'For whom' }],
};

/**
 * Answers by channel name. The app and its form get the same fields and layout, and the ids
 * "form", "sales" and "w1" link the records to each other.
 */
const stored = (fields) => ({
  'apps:list': () => [
    {
      id: 'look',
      name: 'Offer from a list of positions',
      description: 'Writes an offer with sums, in the words that fit the customer.',
      workflowId: 'w1',
      formId: 'form',
      templateId: null,
      enabled: true,
      category: 'sales',
      formFields: fields,
      template: { format: 'markdown', content: '' },
      formLayout: layout,
      previewMode: 'result',
      previewFormat: 'auto',
      createdAt: '2027-01-01T08:00:00.000Z',
      updatedAt: '2027-01-01T08:00:00.000Z',
    },
  ],
  'apps:forms:list': () => [
    { id: 'form', name: 'Offer Form', enabled: true, fields, layout, updatedAt: '1' },
  ],
  'apps:categories:list': () => [{ id: 'sales', name: 'Sales' }],
  'workflow:list': () => [
    { id: 'w1', name: 'Write an offer', enabled: true, updatedAt: '2027-01-01T08:00:00.000Z' },
  ],
});
/**
 * A long form for looking at the builder under load. The types take turns by `index % 4`: f0 is a
 * text, f3 a checkbox, f4 a text again, which makes 50 of each.
 */
const many = Array.from({ length: 200 }, (_, index) =>
  field(`f${index}`, `Question ${index + 1}`, ['text', 'number', 'date', 'checkbox'][index % 4], {
    width: 'half',
  }),
);

const build = (page) => page.getByRole('tab', { name: 'Form Builder' }).click();
/**
 * Opens the builder tab first, since the button to expand a field is found there.
 */
const expand = async (page, label) => {
  await build(page);
  await page.getByRole('button', { name: `Expand ${label}` }).click();
};

/**
 * Changes only the part after the `#`, so the page moves on to the new app without another origin
 * or path. It waits for a text of that screen before it fills in the name.
 */
const startNew = async (page) => {
  await page.goto(page.url().replace(/#.*/, '#/apps/new'));
  await page.getByText('Set the application name').waitFor();
  await page.getByLabel('App name *').fill('Offer');
};

export const address = '/apps/look/edit';

export const looks = {
  general: { answers: stored(FIELDS) },
  builder: { answers: stored(FIELDS), act: build },
  field: { answers: stored(FIELDS), act: (page) => expand(page, 'Tone') },
  rows: { answers: stored(FIELDS), act: (page) => expand(page, 'Positions') },
  many: { answers: stored(many), act: build },
  dialog: {
    answers: stored(FIELDS),
    // `first()` is needed as soon as more than one button has this name. Waiting for the label
    // makes sure that the dialog is there before the look is taken.
    act: async (page) => {
      await build(page);
      await page.getByRole('button', { name: 'Add Field' }).first().click();
      await page.getByLabel('Field Label *').waitFor();
    },
  },
  locked: {
    answers: {
      ...stored(FIELDS),
      'marketplace:sourceLockInfo': () => ({ locked: true, itemId: 'x' }),
    },
    act: build,
  },
  new: {
    answers: stored(FIELDS),
    act: async (page) => {
      await startNew(page);
    },
  },
  empty: {
    answers: stored(FIELDS),
    // Goes on to the second step without adding a field, which leaves the builder empty.
    act: async (page) => {
      await startNew(page);
      await page.getByRole('button', { name: 'Next: Form Builder' }).click();
    },
  },
  gone: { answers: { ...stored(FIELDS), 'apps:list': () => [] } },
};
