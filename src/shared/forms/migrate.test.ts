/*
 * Checks `migrateFormSchema` at both ends: with no form at all, and with an old form whose values
 * are out of range, nested too deep or unknown. The second test also compares the input with a
 * copy taken before the call.
 */
import { expect, test } from 'vitest';

import type { NestedFormField } from '#shared/forms/field';
import { migrateFormSchema } from '#shared/forms/migrate';
import type { AppFormField, FormLayout } from '#shared/records/app';

const field = { id: 'f', key: 'f', label: 'F', type: 'array', required: false } as const;

test('a form without a layout gets the whole of one', () => {
  expect(migrateFormSchema(undefined, null)).toEqual({
    fields: [],
    layout: {
      schemaVersion: 2,
      mode: 'default',
      orientation: 'horizontal',
      accentColor: null,
      sections: [],
      pages: [],
      rules: [],
      calculations: [],
      spacing: 'comfortable',
      labelPlacement: 'top',
      showProgress: true,
      allowDraft: false,
    },
  });
});

test('an old form becomes a current one, and stays as it was itself', () => {
  // Builds five levels of groups, two more than FORM_LIMITS allows, so that the cut can be seen.
  const inside = (depth: number): NestedFormField[] =>
    depth > 5 ? [] : [{ ...field, type: 'group', itemFields: inside(depth + 1) }];
  // Each count meets another rule: '7.9' is cut to 7, 0 is raised to 1 and 500 is lowered to 100.
  const old = {
    ...field,
    minItems: '7.9',
    maxItems: 0,
    initialItems: 500,
    catalog: { kept: true },
    itemFields: inside(1),
  } as unknown as AppFormField;
  const layout = {
    mode: 'wizard',
    orientation: 'vertical',
    sections: [{ id: 's', title: 'S' }],
    resultPanel: { title: 'Result', allowCopy: false },
    forgotten: 1,
  } as unknown as FormLayout;
  const before = structuredClone({ old, layout });

  const current = migrateFormSchema([old, { ...old, minItems: null } as never], layout);

  expect({ old, layout }).toEqual(before);
  expect(current.fields[0]).toMatchObject({
    minItems: 7,
    maxItems: 1,
    initialItems: 100,
    width: 'full',
    validation: [],
    catalog: { kept: true },
  });
  // A null count has to vanish, not turn into 0.
  expect(current.fields[1]).not.toHaveProperty('minItems');
  // `first` lies at depth 1, so the list compared here is that of depth 3, where the fields stay
  // but their own `itemFields` are emptied.
  const [first] = current.fields[0]!.itemFields ?? [];
  expect(first?.itemFields?.[0]?.itemFields).toEqual([
    { ...field, type: 'group', width: 'full', validation: [], itemFields: [] },
  ]);
  expect(current.layout).toMatchObject({
    mode: 'default',
    orientation: 'vertical',
    resultPanel: layout.resultPanel,
    sections: [{ id: 's', title: 'S', page: null }],
  });
  expect(current.layout).not.toHaveProperty('forgotten');
});
