/*
 * Checks what the form schemas accept and refuse, and what parsing changes. One table sends inputs
 * through safeParse and compares the paths of the faults; two further tests look at the parsed
 * result itself. The constants at the top are small inputs that the cases spread and vary.
 */
import { expect, it } from 'vitest';
import type { z } from 'zod';

import { catalogConfigSchema } from '#shared/forms/catalog/catalog-schema';
import { conditionGroupSchema } from '#shared/forms/condition';
import { appFieldSchema } from '#shared/forms/field';
import { calculationSchema, formLayoutSchema } from '#shared/forms/layout';

/**
 * Lacks a width: appFieldSchema demands one and nestedFieldSchema does not, and the first two
 * cases rest on that difference.
 */
const field = { id: 'f', key: 'f', label: 'F', type: 'text', required: false };
const condition = { id: 'c', fieldId: 'f', operator: 'empty' };
const group = { operator: 'and', conditions: [condition] };
const calculation = { id: 'c', name: 'Sum', targetFieldId: 'f', operation: 'sum' };
const catalog = {
  source: { type: 'inline' },
  layout: 'grid',
  columns: 3,
  pageSize: 6,
  pageSizeOptions: [6],
  sortOptions: [],
  defaultSort: 'featured',
  searchable: true,
  showCategories: true,
  showTags: false,
  preview: { mode: 'none' },
};
/**
 * Depth counts the groups below the outermost, so nested(50) is 51 groups, one inside the other.
 * The schema takes it; the limit on depth belongs to the health inspection.
 */
const nested = (depth: number): unknown => ({
  ...group,
  groups: depth === 0 ? [] : [nested(depth - 1)],
});

it.each<[string, z.ZodType, unknown, string[]]>([
  ['a field without a width', appFieldSchema, field, ['width']],
  [
    'an item field without a width',
    appFieldSchema,
    { ...field, width: 'half', itemFields: [field] },
    [],
  ],
  [
    'a fault deep inside a field',
    appFieldSchema,
    { ...field, width: 'half', itemFields: [{ ...field, itemFields: [{ ...field, label: '' }] }] },
    ['itemFields.0.itemFields.0.label'],
  ],
  [
    'no source fields',
    calculationSchema,
    { ...calculation, sourceFieldIds: [] },
    ['sourceFieldIds'],
  ],
  ['no layout', formLayoutSchema, null, []],
  [
    'an old layout',
    formLayoutSchema,
    { schemaVersion: 1, mode: 'default', orientation: 'vertical', sections: [] },
    ['schemaVersion'],
  ],
  [
    'too many conditions and subgroups',
    conditionGroupSchema,
    { ...group, conditions: Array(101).fill(condition), groups: Array(21).fill(group) },
    ['conditions', 'groups'],
  ],
  ['deeply nested groups', conditionGroupSchema, nested(50), []],
  ['an unknown number of columns', catalogConfigSchema, { ...catalog, columns: 5 }, ['columns']],
])('judges %s', (_name, schema, input, faults) => {
  // A successful parse has no error, so an input that passes gives an empty list.
  const issues = schema.safeParse(input).error?.issues ?? [];
  expect(issues.map(({ path }) => path.join('.'))).toEqual(faults);
});

it('reads a source that names an old catalog as a template collection', () => {
  const source = { type: 'catalog', catalogId: 'C1', catalogName: 'Reports' };
  // catalogId is dropped, and catalogName becomes the collection.
  expect(catalogConfigSchema.parse({ ...catalog, source }).source).toEqual({
    type: 'templates',
    collection: 'Reports',
  });
});

it('keeps the small view under a field, and columns that nobody may change', () => {
  const widgetConfig = { type: 'kpi-sparkline', currentValue: 3, historyPoints: [1, 3] };
  const itemFields = [{ ...field, readOnly: true }];
  const given = { ...field, width: 'half', widgetConfig, itemFields };
  // zod drops unlisted members, so equality with the input shows that the schemas know both
  // widgetConfig and the nested readOnly.
  expect(appFieldSchema.parse(given)).toEqual(given);
});
