/*
 * Checks the way from a raw draft to a stored form or template through the public functions, not
 * the helpers behind them. The drafts mix junk, clashing names and references by id, key and
 * title, and the expectations show what is repaired, dropped or switched off. One test goes
 * further and applies the renamed keys of a form to the steps that read them.
 */
import { expect, it } from 'vitest';

import { draftForm, normalizeForm } from '#shared/forms/drafts/draft-form';
import { normalizeTemplate } from '#shared/forms/drafts/draft-template';
import { normalizeFieldKey } from '#shared/forms/drafts/field-key';
import { renameFormKeys } from '#shared/forms/drafts/rename-keys';
import { appFieldSchema } from '#shared/forms/field';
import { formLayoutSchema } from '#shared/forms/layout';

// Runs of capitals are evened out, a digit at the start is lost, and input without usable letters
// gives the bare "field".
it.each([
  ['First Name', 'firstName'],
  ['customerID', 'customerId'],
  ['2nd Address', 'ndAddress'],
  ['___', 'field'],
  [undefined, 'field'],
])('makes the key of %j %s', (given, key) => expect(normalizeFieldKey(given)).toBe(key));

it('makes a form that can be stored of anything', () => {
  // The same list serves as fields, sections, pages, rules and calculations, so each of their
  // functions meets null, a number, a text, a list and an object with wrong members.
  const junk = [null, 7, 'x', [], { type: 'x', width: 'x', options: [{}, 1], itemFields: [null] }];
  const layout = { mode: 'x', sections: junk, pages: junk, rules: junk, calculations: junk };
  // A name of spaces counts as missing, and an id of 7 isn't text, so both fall back.
  const form = normalizeForm({ name: ' ', fields: junk, layout, id: 7 }, 'AF1');
  expect(form).toMatchObject({ id: 'AF1', name: 'Generated Form', enabled: true });
  // Comparing the error itself, and not a success flag, makes a failing test print what the schema
  // objects to.
  for (const field of form.fields) expect(appFieldSchema.safeParse(field).error).toBeUndefined();
  expect(formLayoutSchema.safeParse(form.layout).error).toBeUndefined();
  // A draft that is no object at all still gives a form, only an empty one.
  expect(normalizeForm('', 'AF1')).toMatchObject({ fields: [], layout: { sections: [] } });
});

// "Name" gives the key "name", which the first field has already, so it becomes "name2".
// "constructor" is taken before any field is named, so even its first use gets a number.
it('gives every field a key and an id of its own', () => {
  const fields = [
    { id: 'a', key: 'name' },
    { id: 'a', key: 'Name' },
    { key: 'constructor', minItems: 3.7, maxItems: 500, initialItems: '3', min: 1 },
  ];
  const form = normalizeForm({ fields }, 'AF1');
  // The third field has no id and gets one made from the time and chance, so only its beginning
  // can be checked.
  expect(form.fields.map(({ id }) => id)).toEqual(['a', 'a2', expect.stringMatching(/^field-/)]);
  expect(form.fields.map(({ key }) => key)).toEqual(['name', 'name2', 'constructor2']);
  // 3.7 is cut to 3 and 500 is lowered to the limit of 100, while "3" is text and counts as
  // missing.
  expect(form.fields[2]).toMatchObject({ minItems: 3, maxItems: 100, initialItems: undefined });
  // Only fields inside a field have a min of this kind; on an outer field it is left out.
  expect(form.fields[2]).not.toHaveProperty('min');
});

// The draft points to its parts in different ways: the first field names its section by id, the
// second by title, and the calculation names one source by id and the other by key. All must end
// at the new ids.
it('keeps everything where the draft put it, under the new names', () => {
  const draft = {
    fields: [
      { id: 'f1', key: 'first_name', section: 'person', page: 'intro' },
      { id: 'f2', key: 'vat_id', section: 'Company', page: 'Second' },
      { id: 'f3', key: 'sum', section: 'gone', defaultSource: { type: 'field', source: 'vat_id' } },
    ],
    layout: {
      mode: 'stepper',
      sections: [
        { id: 'person', title: 'You', page: 'intro' },
        { id: 'company_data', title: 'Company' },
      ],
      pages: [{ id: 'intro' }, { title: 'Second' }],
      rules: [
        {
          when: { conditions: [{ fieldId: 'first_name', operator: 'empty' }] },
          actions: [
            { type: 'hide', target: 'section', targetId: 'company_data' },
            { type: 'hide', target: 'page', targetId: 'intro' },
            { type: 'melt', target: 'page', targetId: 'intro' },
          ],
        },
      ],
      calculations: [{ operation: 'sum', targetFieldId: 'sum', sourceFieldIds: ['f1', 'vat_id'] }],
    },
  };
  const { fields, layout } = normalizeForm(draft, 'AF1');
  // No section is called "gone", so the third field goes to the first step. It names no page, and
  // pages have no such fallback. Its default source named a key and now holds the id "f2".
  expect(fields).toMatchObject([
    { key: 'firstName', section: 'secPerson', page: 'pageIntro' },
    { key: 'vatId', section: 'secCompanyData', page: 'pageSecond' },
    { section: 'secPerson', page: null, defaultSource: { source: 'f2' } },
  ]);
  // The list of actions must match in length too, which proves that the unknown "melt" is dropped.
  expect(layout).toMatchObject({
    sections: [{ page: 'pageIntro' }, { page: null }],
    rules: [
      {
        enabled: true,
        when: { conditions: [{ fieldId: 'f1' }] },
        actions: [{ targetId: 'secCompanyData' }, { targetId: 'pageIntro' }],
      },
    ],
    calculations: [{ targetFieldId: 'f3', sourceFieldIds: ['f1', 'f2'] }],
  });
});

it('puts a form in steps without sections into one', () => {
  // An empty object is enough to count as a field, and a stepper form makes its own section only
  // when it has fields.
  const form = (mode: string) => normalizeForm({ fields: [{}], layout: { mode } }, 'AF1');
  expect(form('stepper').fields[0]?.section).toBe('secDetails');
  expect(form('default')).toMatchObject({ fields: [{ section: null }], layout: { sections: [] } });
});

/**
 * Gives depth + 1 groups inside each other with one condition each, so nested(5) just fits the
 * limit and nested(6) is one level too deep.
 */
const nested = (depth: number): object => ({
  conditions: [{ fieldId: 'a', operator: 'empty' }],
  groups: depth > 0 ? [nested(depth - 1)] : undefined,
});

it.each<[what: string, when: object | undefined, enabled: boolean]>([
  ['without conditions', undefined, true],
  ['with all of its conditions', nested(5), true],
  ['with conditions that lie too deep', nested(6), false],
  [
    'with a condition that nobody knows',
    { conditions: [{ fieldId: 'a', operator: 'smells' }] },
    false,
  ],
])('keeps a rule %s switched on: %s', (_what, when, enabled) => {
  // The same conditions go into a validation rule and a logic rule, as both must be switched off
  // alike. The "smell" entry has to vanish from the validation list.
  const validation = [{ type: 'email', when }, { type: 'smell' }];
  const draft = { fields: [{ id: 'a', validation }], layout: { rules: [{ when }] } };
  const { fields, layout } = normalizeForm(draft, 'AF1');
  expect(layout?.rules).toMatchObject([{ enabled, actions: [] }]);
  expect(fields[0]?.validation).toMatchObject([{ type: 'email', enabled }]);
});

it('renames the keys of a form in the steps that read them', () => {
  // "unit_price" is the key of an outer field and of one inside the rows. Only the outer one is
  // renamed, since item fields keep their keys.
  const rows = { key: 'line_items', type: 'array', itemFields: [{ key: 'unit_price' }] };
  const drafted = draftForm({ fields: [{ key: 'unit_price' }, rows, { key: 'note' }] }, 'AF1');
  // Within the each block a bare "unit_price" means the row's own, and "../unit_price" means the
  // outer field, so only the second may change. Quoted text, results of steps and plain words
  // outside the braces must stay too.
  const steps = [
    {
      condition: 'input.params.unit_price > 5',
      text:
        '{{#each line_items}}{{ unit_price }}{{ this.unit_price }}{{ ../unit_price }}{{/each}}' +
        '{{ uppercase unit_price "unit_price" }}{{ results.unit_price }} unit_price',
      count: 1,
    },
  ];
  expect(renameFormKeys(steps, drafted)).toEqual([
    {
      condition: 'input.params.unitPrice > 5',
      text:
        '{{#each lineItems}}{{ unit_price }}{{ this.unit_price }}{{ ../unitPrice }}{{/each}}' +
        '{{ uppercase unitPrice "unit_price" }}{{ results.unit_price }} unit_price',
      count: 1,
    },
  ]);
});

it('makes a template of anything', () => {
  // The spaces around "x" must survive, while the unknown format and the missing name get their
  // fallbacks.
  expect(normalizeTemplate({ template: { format: 'odt', content: ' x ' } }, 'AT1')).toMatchObject({
    id: 'AT1',
    name: 'Generated Template',
    template: { format: 'markdown', content: ' x ' },
  });
});
