/*
 * Runs one schema with every kind of field through both directions: into form fields, and from
 * given answers back into typed values.
 */
import { answersOf, questionFields } from './question-fields';

it('reads the form of a server, and answers in the types that it wants', () => {
  const fields = questionFields({
    required: ['city'],
    properties: {
      city: { type: 'string', title: 'City' },
      people: { type: 'integer', default: 2 },
      seat: { type: 'string', oneOf: [{ const: 'w', title: 'Window' }] },
      class: { type: 'string', enum: ['1', '2'], enumNames: ['First', 'Second'] },
      extras: { type: 'array', items: { enum: ['food', 'wifi'] } },
      refund: { type: 'boolean' },
      note: { type: 'string' },
    },
  });
  expect(fields.map(({ label, kind, options }) => [label, kind, options.length])).toEqual([
    ['City', 'text', 0],
    ['people', 'number', 0],
    ['seat', 'choice', 1],
    ['class', 'choice', 2],
    ['extras', 'choices', 2],
    ['refund', 'yes-no', 0],
    ['note', 'text', 0],
  ]);
  expect(fields[3]?.options[1]).toEqual({ value: '2', label: 'Second' });
  // "people" was not given, so its default becomes the number 2, and "refund" starts as false,
  // which counts as an answer. "class" was emptied and "note" never filled, so both are missing.
  expect(answersOf(fields, { city: 'Bern', seat: 'w', class: '', extras: ['wifi'] })).toEqual({
    city: 'Bern',
    people: 2,
    seat: 'w',
    extras: ['wifi'],
    refund: false,
  });
});
