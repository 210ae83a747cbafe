/*
 * Tests the conversion of database steps into connector steps: the tool that is picked, the inputs
 * that are carried over, the result names and the nesting. Most tests send a single step through a
 * helper that also decides whether its connection is known. The last one converts a whole tree.
 */
import type { WorkflowStep } from '#shared/workflow/definition';
import { sampleStep } from '#shared/workflow/samples';
import { stepResultKeys } from '#shared/workflow/step-result-keys';

import { convertDatabaseSteps, countDatabaseSteps } from './database-steps';

/**
 * Without `isReadOnly` no connection is known, and the id written in the step is used as it
 * stands. With it, `main` is known under the name Sales.
 */
const convert = (step: WorkflowStep, isReadOnly?: boolean) => {
  const known =
    isReadOnly === undefined ? [] : [{ id: 'main', name: 'Sales', readOnly: isReadOnly }];
  const [converted = step] = convertDatabaseSteps([step], known);
  return converted;
};

// Only inputs that the tool knows and that are set reach `arguments`: `unknown` and the empty
// `allowAllRows` are left out, and `outputKey` goes beside them. The blanks around `main` do not
// reach the connector id.
it('turns a database step into one that uses the connector', () => {
  const step = sampleStep('s', 'DATABASE_DELETE', {
    connectionId: ' main ',
    table: 'orders',
    filters: '[]',
    allowAllRows: '',
    unknown: 'x',
    outputKey: 'gone',
  });
  const { type, inputs, ...rest } = convert(step);
  expect({ type, inputs }).toEqual({
    type: 'MCP_TOOL',
    inputs: {
      connectorId: 'orvane.database.main',
      toolName: 'delete-rows',
      arguments: JSON.stringify({ table: 'orders', filters: '[]' }, null, 2),
      outputKey: 'gone',
      confirmDestructive: 'true',
    },
  });
  // Whatever is neither type nor inputs comes through unchanged.
  expect(step).toMatchObject(rest);
});

// The step sets no `outputKey`, so the conversion has to write out the name that the old step used
// by default.
it('keeps the names under which later steps read the results', () => {
  const step = sampleStep('s', 'DATABASE_FETCH', { connectionId: 'main', table: 'orders' });
  expect(stepResultKeys(convert(step))).toEqual(stepResultKeys(step));
});

it('finds a connection by its name, as the steps do', () => {
  const step = sampleStep('s', 'DATABASE_SQL', { connectionId: 'Sales', sql: 'SELECT 1' });
  const { connectorId, toolName } = convert(step, false).inputs;
  expect([connectorId, toolName]).toEqual(['orvane.database.main', 'run-sql']);
});

// For a known connection the read-only flag alone decides between the two SQL tools, so `SELECT 1`
// still gets `run-sql` on a writable one. For an unknown one the statement must begin with SELECT.
// Creating a table goes before both.
it.each([
  [{ sql: 'SELECT 1' }, undefined, 'query-sql'],
  [{ sql: 'DROP TABLE a' }, undefined, 'run-sql'],
  [{ sql: 'SELECT 1' }, false, 'run-sql'],
  [{ sql: 'WITH a AS (SELECT 1) SELECT * FROM a' }, true, 'query-sql'],
  [{ schemaAction: 'create-table' }, false, 'create-table'],
])('runs %o, read-only: %s, with %s', (inputs, isReadOnly, tool) => {
  const step = sampleStep('s', 'DATABASE_SQL', { connectionId: 'main', ...inputs });
  const { toolName } = convert(step, isReadOnly).inputs;
  expect(toolName).toBe(tool);
});

it('finds steps at any depth, and leaves those alone whose connection a template names', () => {
  const fetch = sampleStep('f', 'DATABASE_FETCH', { connectionId: 'main' });
  const templated = sampleStep('t', 'DATABASE_FETCH', { connectionId: '{{ input.params.db }}' });
  const steps = [
    templated,
    sampleStep('l', 'LOOP_STEPS', {}, { loopBody: [fetch, templated] }),
    sampleStep(
      'c',
      'CONDITION',
      {},
      {
        branches: [{ id: 'b', label: '', kind: 'when', steps: [fetch] }],
      },
    ),
  ];
  // The two are `fetch` in the loop body and `fetch` in the lane; `templated` counts in neither of
  // its places.
  expect(countDatabaseSteps(steps)).toBe(2);
  const [first, loop, choice] = convertDatabaseSteps(steps, []);
  // The very same object, not a copy, comes back when nothing in a step is converted.
  expect(first).toBe(templated);
  expect(loop?.loopBody?.map(({ type }) => type)).toEqual(['MCP_TOOL', 'DATABASE_FETCH']);
  expect(choice?.branches?.[0]?.steps[0]?.type).toBe('MCP_TOOL');
});
