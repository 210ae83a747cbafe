/*
 * Runs the contract comparison on a table of cases. A row gives the mappings of the calling step,
 * the contract before and after, and the expected changes and blockers. Rows name just the fields
 * that matter to them, and the helpers fill in the rest. The lists are compared in order, so
 * reordering the checks in the comparison can fail a row.
 */
import { expect, it } from 'vitest';

import { compareWorkflowComponentContracts } from '#shared/workflow/component-upgrade';
import type { WorkflowContractField } from '#shared/workflow/definition';
import { sampleStep } from '#shared/workflow/samples';

type Field = Partial<WorkflowContractField> & { key: string };
interface Fields {
  readonly inputs?: readonly Field[];
  readonly outputs?: readonly Field[];
}

const contract = ({ inputs = [], outputs = [] }: Fields) => ({
  inputs: inputs.map(complete),
  outputs: outputs.map(complete),
});
/**
 * The spread stands last so that a row's own values win: `{ key: 'city', type: 'string' }` becomes
 * an optional string field. `defaultValue` stays absent unless the row gives one.
 */
const complete = (field: Field): WorkflowContractField => ({
  type: 'any',
  required: false,
  description: '',
  ...field,
});

const city = { key: 'city' };
const total = { key: 'total' };
/**
 * The input mapping is JSON text and the output mapping a plain object, so these rows cover both
 * forms. The first names the input `city` by its key, the second names the output `total` by its
 * value.
 */
const maps = { inputMapping: '{"city":"{{ input.city }}"}', outputMapping: { a: 'results.total' } };

it.each<[mappings: object, before: Fields, after: Fields, changes: string[], blockers: string[]]>([
  [
    {},
    {},
    { inputs: [{ ...city, required: true, defaultValue: 'Rome' }] },
    ['Input "city" was added.'],
    [],
  ],
  [
    {},
    {},
    { inputs: [{ ...city, required: true }] },
    ['Input "city" was added.'],
    ['Required input "city" needs a mapping or default value.'],
  ],
  [
    maps,
    {},
    { inputs: [{ ...city, required: true }], outputs: [total] },
    ['Input "city" was added.', 'Output "total" was added.'],
    [],
  ],
  [
    maps,
    { inputs: [city], outputs: [total] },
    {},
    [],
    ['Mapped input "city" was removed.', 'Mapped output "total" was removed.'],
  ],
  [
    { inputMapping: '[1' },
    { inputs: [city], outputs: [total] },
    {},
    ['Unused input "city" was removed.', 'Unused output "total" was removed.'],
    [],
  ],
  [
    maps,
    { inputs: [city], outputs: [total] },
    { inputs: [{ ...city, type: 'string' }], outputs: [{ ...total, type: 'number' }] },
    [],
    [
      'Mapped input "city" changed type from any to string.',
      'Mapped output "total" changed type from any to number.',
    ],
  ],
  [{}, { inputs: [city] }, { inputs: [{ ...city, type: 'string', required: true }] }, [], []],
])('compares for a step with %j', (mappings, before, after, changes, blockers) => {
  const step = sampleStep('call', 'SUB_WORKFLOW', { ...mappings });
  expect(compareWorkflowComponentContracts(step, contract(before), contract(after))).toEqual({
    changes,
    blockers,
  });
});
