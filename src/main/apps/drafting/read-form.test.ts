/*
 * Pins down how `readForm` merges a model's answer into a stored form, reads a new form, and
 * refuses answers that hold no usable one. The merging cases start from one shared form whose
 * fields and layout carry settings that a rough answer leaves out or blanks. A failure there
 * usually means that a setting was lost or a key changed on the way through.
 */
import { expect, it } from 'vitest';

import { act, calculate, field, rule, when } from '#shared/forms/form.fixture';
import type { AppFormField, FormLayout } from '#shared/records/app';

import { readForm } from './read-form';

const layout = (more: Partial<FormLayout> = {}): FormLayout => ({
  mode: 'default',
  orientation: 'horizontal',
  sections: [],
  ...more,
});

/** What a model gives back that is held to the rough shape of a form. */
const roughly = (fields: readonly AppFormField[]) =>
  fields.map(({ key, label, type }) => ({ key, label, type, options: [], placeholder: '' }));

/**
 * Nearly every field has something that `roughly` drops or empties, such as a section, option
 * labels, limits, a catalog or columns.
 */
const fields = [
  field('customer_name', { minLength: 2, section: 'who' }),
  field('Kind', {
    type: 'select',
    options: ['a', 'b'],
    optionLabels: ['Type A', 'Type B'],
    validation: [{ id: 'v1', type: 'required', enabled: true }],
  }),
  field('price', { type: 'number', min: 1, max: 9 }),
  field('total', { type: 'number', readOnly: true }),
  field('goods', { type: 'catalog', catalog: { source: 'manual' } as never }),
  field('branch', {
    type: 'select',
    optionSource: { type: 'runtime', provider: 'branches', source: 'customer_name' },
  }),
  field('rows', {
    type: 'array',
    itemFields: [{ ...field('unit_price', { max: 5 }), optionLabels: ['x'] }],
  }),
];
/**
 * The rule and the calculation both name `price`, so a form without that field has to lose both.
 */
const current = {
  id: 'AF7',
  name: 'Offer',
  createdAt: '2020',
  fields,
  layout: layout({
    mode: 'workbench',
    resultPanel: { title: 'Offer' },
    sections: [{ id: 'who', title: 'Who' }],
    rules: [rule('r1', [when('price', 'greater-than', 3)], [act('show', 'goods')])],
    calculations: [calculate('total', 'sum', ['price'], 2)],
  }),
};

it('adds a field, and keeps all else of the form that a model barely knows', () => {
  const written = [...roughly(fields), { key: 'due_date', label: 'Due', type: 'date' }];
  const { form } = readForm(
    { name: 'Offer', fields: written, layout: { mode: 'default' } },
    current,
  );
  // The answer says "default", yet "workbench" is expected: `readForm` puts that mode back, since
  // models have no word for it.
  expect(form).toMatchObject({ id: 'AF7', createdAt: '2020', layout: current.layout });
  // Only the new key is rewritten, from `due_date` to `dueDate`. `customer_name` keeps its
  // underscore because stored keys are handed on as taken.
  expect(form.fields).toMatchObject([...fields, { key: 'dueDate', type: 'date' }]);
});

it('changes what the model writes about, of fields that it knows by id or by key', () => {
  // Two entries claim `total`. The one that gives it as its id gets the stored field, so the other
  // becomes a new field with a key made from its label, `newTotal`.
  const written = [
    { id: 'Kind', key: 'sort', label: 'Sort', options: ['Type B', 'c'] },
    { key: 'price', max: null, min: 2, type: 'currency' },
    { key: 'total', label: 'New total' },
    { id: 'total', label: 'Old total' },
  ];
  const { form } = readForm({ form: { fields: written } }, current);
  // "Type B" is the label of a known option and leads back to its value `b`; "c" is unknown and
  // serves as both. The three fields that the answer leaves out are gone, as the lengths must
  // match too.
  expect(form.fields).toMatchObject([
    { id: 'Kind', key: 'Kind', label: 'Sort', options: ['b', 'c'], optionLabels: ['Type B', 'c'] },
    { id: 'price', type: 'currency', min: 2 },
    { key: 'newTotal' },
    { key: 'total', label: 'Old total' },
  ]);
  // A written null clears a limit, here the stored 9, whereas a property left out would keep it.
  expect(form.fields[1]?.max).toBeUndefined();
});

it('forgets what names a field that is gone', () => {
  const { form } = readForm({ fields: [{ key: 'customer_name' }, { key: 'goods' }] }, current);
  expect(form.fields.map(({ id }) => id)).toEqual(['customer_name', 'goods']);
  expect(form.layout).toMatchObject({ rules: [], calculations: [], sections: [{ id: 'who' }] });
});

it('reads limits and labels of a new form, and gives it an id of its own', () => {
  const options = [{ value: 's', label: 'Small' }, { value: 'l' }];
  const written = { type: 'select', label: 'Size', options, min: 1, rows: 'many' };
  const { form } = readForm({ id: 'AF7', name: 'New', fields: [written] });
  expect(form.id).not.toBe('AF7');
  expect(form.fields).toMatchObject([
    { options: ['s', 'l'], optionLabels: ['Small', 'l'], min: 1 },
  ]);
  expect(form.fields[0]).not.toHaveProperty('rows');
});

// The rows fail at different stages: finding a form in the answer, counting its fields after the
// merge, and the checks before storing.
it.each([
  ['an error', { error: 'I cannot do that.' }, 'did not answer with a form'],
  ['no fields', { name: 'Empty', fields: [] }, 'did not include any input fields'],
  ['a choice of nothing', { fields: [{ type: 'select', label: 'Size' }] }, 'at least one option'],
])('refuses %s', (_, answer, reason) => {
  expect(() => readForm(answer)).toThrow(reason);
});
