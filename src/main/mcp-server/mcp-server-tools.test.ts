/*
 * Pins down how names, form fields and outputs are translated for MCP clients. The tables pair an
 * input with its expected result, and the schemas are tried by parsing values or by turning them
 * into JSON Schema, as a client would see them.
 */
import { expect, it } from 'vitest';
import { z } from 'zod';

import type { NestedFormField } from '#shared/forms/field';

import { appInputShape, boundedOutput, toolSlug, uniqueNames } from './mcp-server-tools';

// The accents go because normalizing splits "é" into "e" and a mark that is then dropped. In the
// last row the cut at 64 characters falls right after an underscore, which is removed as well,
// leaving 63.
it.each([
  ['Sales Report!', 'app_sales_report'],
  ['  Café -- über_alles ', 'app_cafe_uber_alles'],
  ['売上', 'app_untitled'],
  [`${'x'.repeat(59)} end`, `app_${'x'.repeat(59)}`],
])('names the tool of "%s" %s', (name, expected) => {
  expect(toolSlug('app', name)).toBe(expected);
});

// The second "a" skips a_2, which is the own name of a later entry, and takes a_3. The next one
// goes on with a_4, and the second "a_2" gets a number of its own.
it('gives no two tools one name', () => {
  expect(uniqueNames(['a', 'a', 'a_2', 'a', 'b', 'a_2'])).toEqual([
    'a',
    'a_3',
    'a_2',
    'a_4',
    'b',
    'a_2_2',
  ]);
});

/**
 * The key equals the type, so a test can find the value of a field by its type.
 */
const field = (
  type: NestedFormField['type'],
  more: Partial<NestedFormField> = {},
): NestedFormField => ({ id: type, key: type, label: 'L', type, required: false, ...more });

// An empty min sets no bound, so -9 passes. An empty option is dropped, and a select without
// options takes any text. A date has no entry of its own and is treated as text, refused here only
// because it is required and missing.
it.each<[NestedFormField, accepted: unknown, refused: unknown]>([
  [field('number', { min: '', max: '5' }), -9, 6],
  [field('select', { options: ['', 'a'] }), 'a', 'b'],
  [field('select', { options: [] }), 'anything', 1],
  [field('multiselect', { options: ['a'] }), ['a'], ['b']],
  [field('email', { maxLength: 9 }), 'a@b.co', 'nobody'],
  [field('toggle'), true, 'true'],
  [field('text', { minLength: 2 }), 'ab', 'a'],
  [field('group'), { any: 1 }, 'text'],
  [field('array', { itemFields: [field('number')] }), [{ number: 1 }], [{ number: 'one' }]],
  [field('date', { required: true }), '2026-01-01', undefined],
])('takes for %o what the form does', ({ key, ...rest }, accepted, refused) => {
  const input = z.object(appInputShape([{ ...rest, key }]));
  expect(input.safeParse({ [key]: accepted }).success).toBe(true);
  expect(input.safeParse({ [key]: refused }).success).toBe(false);
});

it('offers no field that nobody fills in, and describes the others', () => {
  const help = { helpText: 'Whole euros', placeholder: '12' };
  const shape = appInputShape([field('heading'), field('hidden'), field('number', help)]);
  expect(z.toJSONSchema(z.object(shape)).properties).toEqual({
    number: { type: 'number', description: 'L — Whole euros — e.g. 12' },
  });
});

it('cuts a long output and says how much is missing', () => {
  // Exactly 20,000 characters is still within the limit and gets no note.
  expect(boundedOutput('x'.repeat(20_000))).toHaveLength(20_000);
  expect(boundedOutput('x'.repeat(20_003))).toMatch(/x\n…\[3 more characters in the Orvane run\]$/);
});
