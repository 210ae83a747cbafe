/*
 * Runs the table, validation and extraction steps through their registered handlers, and calls the
 * shape check directly. The helper run() builds a sample step, executes it and hands back the
 * results of its context. Tests that prepare data, or look at the results after a failure, pass a
 * context of their own. The extraction tests replace the worker pool's call with a fixed reply, so
 * no model is asked.
 */
import { afterEach, expect, it, vi } from 'vitest';

import type { StepType } from '#shared/step-types';
import type { JsonRecord } from '#shared/workflow/json-value';
import { sampleStep } from '#shared/workflow/samples';

import { providerAt } from '../../../../tests/peers/model-server/provider';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { type SampleContext, sampleContext } from '../../step-kit/step-context.fixture';
import { workerPool } from '../../workers/worker-pool';
import { getStepHandler } from '../handlers';
import { validateStructuredShape } from './structured-shape';

useTemporaryDatabase();
// Puts the real workerPool.call back, so that a stubbed reply does not reach the next test.
afterEach(() => vi.restoreAllMocks());

/**
 * The default context is made anew for each call. What comes back is the bag's own object and not
 * a copy, so runs that share a context also share their results.
 */
async function run(type: StepType, inputs: JsonRecord, context: SampleContext = sampleContext()) {
  const handler = await getStepHandler(type);
  await handler.execute(sampleStep('step', type, inputs), context);
  return context.bag.results;
}

// The header has 40,000 cells named x and an empty one at its end, so a great many equal names
// must be told apart. Only the first two are compared, as the row has no text for the others.
it('is not held up by a line with thousands of cells', async () => {
  const source = `${'x,'.repeat(40_000)}\n1,2`;
  const { table } = await run('TABLE_TRANSFORM', { data: source });
  expect(table).toMatchObject([{ x_1: '1', x_2: '2' }]);
});

// The lists of amounts and days are written in their sorted order and fed in reverse, so a sort
// that does nothing would fail. In "Desk,1234,50,," the last filled cell is the third: it gets the
// made-up name col3, and the empty cells after it are dropped.
it.each<[data: unknown, inputs: JsonRecord, table: unknown]>([
  [
    'name, age,\n\n"Ada, Dr.",36\r\nBob',
    {},
    [
      { name: 'Ada, Dr.', age: '36', col3: '' },
      { name: 'Bob', age: '', col3: '' },
    ],
  ],
  [{ page: 1, data: [1, 2] }, {}, [{ value: 1 }, { value: 2 }]],
  [{ errors: [], items: [{ id: 7 }] }, {}, [{ id: 7 }]],
  [{ columns: ['id'], rows: [{ id: 7 }], rowCount: 1 }, {}, [{ id: 7 }]],
  ['Name;Id;Price, net\nDesk;1;5', {}, [{ Name: 'Desk', Id: '1', 'Price, net': '5' }]],
  // Of several columns with one name, none is lost.
  ['Item,Sum,Sum\nDesk,5,7', {}, [{ Item: 'Desk', Sum_1: '5', Sum: '7' }]],
  ['Item,Sum\nDesk,1234,50,,', {}, [{ Item: 'Desk', Sum: '1234', col3: '50' }]],
  ['Name\tCity\n\tOslo', {}, [{ Name: '', City: 'Oslo' }]],
  ...[
    ['900.00', '1,200.00', '15,000.00'],
    ['900', '1,200', '15,000'],
    ['€ 900,50', '1.200,00 €'],
    ['31.01.', '02.02.'],
    ['03/31/2026', '01/02/2027'],
  ].map((column): [unknown, JsonRecord, unknown] => [
    column.toReversed(),
    { sortBy: 'value' },
    column.map((value) => ({ value })),
  ]),
  [{ a: 1 }, {}, [{ key: 'a', value: 1 }]],
  [7, {}, []],
  [
    ['item10', 'item2', 'item1'],
    { sortBy: 'value' },
    ['item1', 'item2', 'item10'].map((value) => ({ value })),
  ],
  [
    [-5, 1.25, -10, 1.5],
    { sortBy: 'value', sortDir: 'DESC', limit: '3' },
    [1.5, 1.25, -5].map((value) => ({ value })),
  ],
  [
    [{ a: { b: 'Open' }, c: 1 }, { a: { b: 'closed' } }, { a: null }],
    { filterField: 'a.b', filterContains: 'OPEN', columns: 'a.b, d', limit: '0' },
    [{ 'a.b': 'Open', d: null }],
  ],
])('makes a table of %j', async (data, inputs, table) => {
  const context = sampleContext({ extractedData: data });
  const results = await run('TABLE_TRANSFORM', inputs, context);
  expect(results.table).toEqual(table);
  // Names the place that the step reads by default, so both runs must give the same table. They
  // write to the same bag, which is why the first table is checked before this run replaces it.
  const named = await run(
    'TABLE_TRANSFORM',
    { source: 'results.extractedData', ...inputs },
    context,
  );
  expect(named.table).toEqual(table);
});

// The list of fields is divided at line breaks as well as commas. An empty object has no name to
// find, and an empty note counts as missing, so two of the three fields are reported, in the order
// they were asked for.
it('says which fields are missing', async () => {
  const context = sampleContext({ extractedData: { title: 'A', author: {}, note: '' } });
  const inputs = { requiredFields: 'title\nauthor.name, note' };
  await expect(run('DATA_VALIDATE', inputs, context)).rejects.toThrow(
    'Data validation failed: Missing required field: author.name; Missing required field: note',
  );
  // The results can be read although the step has thrown, because it writes them first.
  expect(context.bag.results).toMatchObject({
    validation: { valid: false, data: { title: 'A' } },
    validationValid: false,
  });
  // This run would reject if "False" with a capital letter did not turn the failure off.
  await run('DATA_VALIDATE', { ...inputs, failOnInvalid: 'False' }, context);
  expect(await run('DATA_VALIDATE', { requiredFields: 'title' }, context)).toMatchObject({
    validationValid: true,
  });
});

// The schema used here is an example, so a null title fits. An empty reply gets as far as the
// shape check, while prose before the JSON is stopped earlier, when the reply is parsed.
it.each<[reply: string, failure: string | null]>([
  ['```json\n{"title":null,"items":[]}\n```', null],
  ['{"title":"A"}', '$.items is required'],
  ['', '$ must be an object'],
  ['Here: {"title":"A","items":[]}', 'did not receive valid JSON'],
])('has the answer %j checked', async (reply, failure) => {
  vi.spyOn(workerPool, 'call').mockResolvedValue({ text: reply, __usage: {} });
  const providers = [providerAt({ baseUrls: {} }, 'OPENAI_COMPATIBLE')];
  const context = sampleContext({}, { prompt: 'A text' }, { providers });
  const extraction = run('STRUCTURED_EXTRACT', { schema: '{"title":"","items":[]}' }, context);
  if (failure) return expect(extraction).rejects.toThrow(failure);
  expect((await extraction).extractedData).toEqual({ title: null, items: [] });
});

/**
 * Only id is required, so null is a mismatch for id but not for note, although both have a type
 * without null.
 */
const schema = {
  type: 'object',
  required: ['id'],
  properties: {
    id: { type: 'integer' },
    note: { type: 'string' },
    tags: { type: ['array', 'null'], items: { type: 'string' } },
  },
};

// Fields that the schema does not list, such as "more", are let through. The problems are compared
// in order, which follows the properties of the schema.
it.each<[value: unknown, shape: unknown, problems: readonly string[]]>([
  [{ id: 1, note: null, tags: null, more: 1 }, schema, []],
  // A number with too many digits, as answers are read.
  [{ id: '1234567890123456789' }, schema, []],
  [{ id: 1.5, tags: ['a', 2] }, schema, ['$.id must be integer', '$.tags[1] must be string']],
  [{ id: null, tags: 'a' }, schema, ['$.id must be integer', '$.tags must be array or null']],
  [{}, schema, ['$.id is required']],
  // An example, and no schema.
  [{ type: 'receipt', total: 5 }, { type: 'invoice', total: 0 }, []],
  [[{ a: '1' }], [{ a: 1 }], ['$[0].a must be number']],
  [{ list: {} }, { list: [], name: null }, ['$.list must be an array', '$.name is required']],
])('finds what is wrong with %j', (value, shape, problems) => {
  expect(validateStructuredShape(value, shape)).toEqual(problems);
});
