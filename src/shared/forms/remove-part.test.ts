/*
 * Removes one part at a time from a form whose parts name each other, then checks that no
 * reference to it is left and that the rest is still in order. `removeFormPart` writes into the
 * form it is given, so each test builds its own with `connected`.
 */
import { describe, expect, it } from 'vitest';

import { act, calculate, field, layout, rule, when } from '#shared/forms/form.fixture';
import { inspectFormHealth } from '#shared/forms/health/inspect-form';
import { type FormPart, formReferences } from '#shared/forms/health/references';
import { removeFormPart } from '#shared/forms/remove-part';

/** A form in which everything is named by something else. */
const connected = () => ({
  fields: [
    field('price', { type: 'number' }),
    field('amount', { type: 'number', section: 'order', page: 'first' }),
    field('total', { calculationId: 'make-total', readOnly: true }),
    field('shown', { defaultSource: { type: 'calculation', calculationId: 'make-total' } }),
    field('copy', { defaultSource: { type: 'field', source: 'price' } }),
    field('unit', { type: 'select', optionSource: { type: 'field', source: 'price' } }),
    field('least', {
      validation: [
        { id: 'more', type: 'greater-than-field', compareFieldId: 'price' },
        {
          id: 'some',
          type: 'required',
          when: { operator: 'and', conditions: [when('price', 'not-empty')] },
        },
      ],
    }),
  ],
  layout: layout({
    sections: [{ id: 'order', title: 'Order', page: 'first' }],
    pages: [{ id: 'first', title: 'First' }],
    calculations: [calculate('total', 'product', ['price', 'amount'])],
    rules: [
      rule('lonely', [when('price', 'empty')], [act('hide', 'amount')]),
      rule(
        'shared',
        [when('price', 'empty'), when('amount', 'empty')],
        [
          act('copy-value', 'copy', { sourceFieldId: 'price' }),
          act('calculate', 'copy', { calculationId: 'make-total' }),
          act('show', 'order', { target: 'section' }),
          act('show', 'first', { target: 'page' }),
          act('require', 'least'),
        ],
      ),
      rule('always', [], [act('require', 'least')]),
    ],
  }),
});

describe('removeFormPart', () => {
  // Removing `total` reaches furthest: the calculation that fills it loses its target and goes as
  // well, and with it the default of `shown` and the `calculate` action of `shared`.
  it.each<[FormPart, string]>([
    ['field', 'price'],
    ['field', 'amount'],
    ['field', 'total'],
    ['section', 'order'],
    ['page', 'first'],
    ['calculation', 'make-total'],
  ])('leaves no place that names the %s "%s"', (part, id) => {
    const form = connected();
    removeFormPart(form, part, id);
    const named = formReferences(form.fields, form.layout);
    // Part and id are compared together, as an id alone does not say which kind of part is meant.
    expect(named.filter((reference) => reference.part === part && reference.id === id)).toEqual([]);
    // Catches what the reference list cannot show, such as a problem in what stays behind.
    expect(inspectFormHealth(form.fields, form.layout)).toEqual([]);
  });

  it('removes a rule whole that would always apply without its field', () => {
    const form = connected();
    removeFormPart(form, 'field', 'price');
    // `lonely` tested only `price` and goes. `shared` still tests `amount` and keeps four of its
    // five actions. `always` stays because it had no conditions to lose.
    expect(form.layout.rules?.map(({ id }) => id)).toEqual(['shared', 'always']);
    // One validation compared with `price`, the other applied only when `price` was filled in, so
    // both go.
    expect(form.fields.find(({ id }) => id === 'least')?.validation).toEqual([]);
  });

  it('lets the user fill in what was calculated', () => {
    const form = connected();
    removeFormPart(form, 'calculation', 'make-total');
    // Equal to a field made without options: `readOnly` has to go along with `calculationId`, or
    // nobody could fill the field.
    expect(form.fields.find(({ id }) => id === 'total')).toEqual(field('total'));
  });
});
