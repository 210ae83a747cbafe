import { expect, it } from 'vitest';

import type { StepType } from '#shared/step-types';
import { WorkflowCancelledError } from '#shared/workflow/errors';
import type { JsonRecord } from '#shared/workflow/json-value';
import { sampleStep } from '#shared/workflow/samples';

import { getStepHandler } from '../handlers';
import { type SampleContext, sampleContext } from '../../step-kit/step-context.fixture';
import { dataMappingService } from './data-mapping-service';

const data = {
  zip: '02139',
  amount: '12.50',
  none: null,
  list: [1, 2],
  people: [{ name: 'Ada' }],
  one: { a: 1, b: 1 },
  two: { b: 2 },
};

async function run(
  type: StepType,
  inputs: JsonRecord,
  context: SampleContext = sampleContext({ ...data }),
): Promise<JsonRecord> {
  const handler = await getStepHandler(type);
  await handler.execute(sampleStep('step', type, inputs), context);
  return context.bag.results;
}

const rule = (path: string, more: object = {}) => ({ value: `{{ results.${path} }}`, ...more });

it.each<[rule: object, value: unknown]>([
  [rule('zip', { type: 'string' }), '02139'],
  [rule('amount', { type: 'number' }), 12.5],
  [rule('list'), [1, 2]],
  [rule('gone'), ''],
  [rule('gone', { type: 'number' }), null],
  [rule('gone', { required: true, defaultValue: 0 }), 0],
  [{ value: 'null', type: 'string' }, null],
  [
    { kind: 'rows', source: '{{ results.people }}', columns: [' {{ name }}', '{{ results.zip }}'] },
    [['Ada', '02139']],
  ],
  [{ kind: 'rows', source: 'results.gone', columns: [] }, []],
])('maps %j to %j', async (mapping, value) => {
  const results = await run('DATA_MAPPING', { mappings: [{ key: 'target', ...mapping }] });
  expect(results.target).toEqual(value);
});

it.each<[failure: string, mapping: object]>([
  ['Data Mapping target "b" expected a number.', rule('people', { type: 'number' })],
  ['required target "b" resolved to an empty value.', rule('gone', { required: true })],
  [
    'Data Mapping rows source "results.zip" did not resolve to an array.',
    { kind: 'rows', source: 'results.zip', required: true },
  ],
])('keeps what earlier rules wrote when one fails: %s', async (failure, mapping) => {
  const context = sampleContext({ ...data });
  const mappings = [
    { key: 'a', value: 'x' },
    { key: 'b', ...mapping },
  ];
  await expect(run('DATA_MAPPING', { mappings }, context)).rejects.toThrow(failure);
  expect(context.bag.results.a).toBe('x');
});

it('tells when the source data is no longer what the step was made for', async () => {
  const field = { path: 'zip', type: 'number', required: true };
  const sourceSchema = { version: 1, fields: [field] };
  const inputs = { mappings: { a: 'x' }, sourceSchema, sourceExpression: '{{ results }}' };
  const changed = 'Source field "zip" changed type from number to string.';
  await expect(run('DATA_MAPPING', { ...inputs, schemaMode: 'strict' })).rejects.toThrow(changed);
  expect(await run('DATA_MAPPING', { ...inputs, schemaMode: 'warn' })).toMatchObject({ a: 'x' });
});

it('previews rules on a sample, and knows the same rules again', async () => {
  const mappings = [rule('zip', { key: 'zip' }), rule('gone', { key: 'b', required: true })];
  const request = { mappings, sourceSample: [{ a: 1 }], priorResults: data };
  const preview = await dataMappingService.preview(request);
  expect(preview.outputs).toEqual({ zip: '02139' });
  expect(preview.errors).toEqual([
    { key: 'b', message: 'Required target resolved to an empty value.' },
  ]);
  expect(preview.inferredSourceSchema.fields.map(({ path }) => path)).toEqual([
    '$',
    '$[]',
    '$[].a',
  ]);
  const again = await dataMappingService.preview({ schemaMode: 'off', ...request });
  expect(again.signature).toBe(preview.signature);
  const asToken = { ...request, sourceExpression: '{{ input.params }}' };
  const { inferredSourceSchema } = await dataMappingService.preview(asToken);
  expect(inferredSourceSchema).toEqual(preview.inferredSourceSchema);
  const tooMuch = dataMappingService.preview({ sourceSample: ['x'.repeat(300_000)] });
  await expect(tooMuch).rejects.toThrow('Mapping preview data exceeds the 250 KB safety limit.');
});

it.each<[inputs: JsonRecord, merged: unknown]>([
  [{ sources: 'results.zip, list' }, { zip: '02139', list: [1, 2] }],
  [
    { sources: 'zip,gone', requireAll: 'False' },
    { zip: '02139', gone: null },
  ],
  [{ sources: 'zip\nnone', strategy: 'array' }, ['02139', null]],
  [{ sources: 'list,zip', strategy: 'concat' }, [1, 2, '02139']],
  [{ sources: 'gone,zip', strategy: 'first', requireAll: 'false' }, '02139'],
  [
    { sources: 'one,two', strategy: 'merge' },
    { a: 1, b: 2 },
  ],
])('merges %j into %j', async (inputs, merged) => {
  expect((await run('MERGE', inputs)).merged).toEqual(merged);
});

it.each([
  ['Merge requires at least two result sources.', { sources: 'zip' }],
  ['Merge is missing required source(s): results.gone.', { sources: 'zip,gone' }],
  [
    'Merge strategy "merge" accepts only object sources.',
    { sources: 'zip,list', strategy: 'merge' },
  ],
  ['Unsupported Merge strategy: zip.', { sources: 'zip,list', strategy: 'zip' }],
])('says "%s"', async (message, inputs) => {
  await expect(run('MERGE', inputs)).rejects.toThrow(message);
});

it('gives each loop values of its own, and leaves those of others alone', async () => {
  const context = sampleContext({ long: [1, 2, 3], pair: { x: 1, y: 2 }, __each_total: 9 });
  const template = '{{ loop.key }}{{ loop.index }} of {{ loop.total }}';
  await Promise.all([
    run('FOREACH', { source: 'long', template, outputKey: 'a' }, context),
    run('FOREACH', { source: 'results.pair', template, outputKey: 'b' }, context),
  ]);
  const { a, b, __each_total, ...others } = context.bag.results;
  expect(a).toEqual(['0 of 3', '1 of 3', '2 of 3']);
  expect(b).toEqual(['x0 of 2', 'y1 of 2']);
  expect([__each_total, Object.keys(others)]).toEqual([9, ['long', 'pair']]);
});

it('goes over the rows that a database gave, by the name of its answer', async () => {
  const rows = [{ name: 'Ada' }, { name: 'Grace' }];
  const context = sampleContext({ databaseFetch: { columns: ['name'], rows, rowCount: 2 } });
  const template = 'Dear {{ loop.item.name }},';
  for (const source of ['databaseFetch', '{{ results.databaseFetch }}']) {
    await run('FOREACH', { source, template }, context);
    expect(context.bag.results.foreachResults).toEqual(['Dear Ada,', 'Dear Grace,']);
  }
});

it('goes over a list that is too long for a text, and logs its name alone', async () => {
  const rows = Array.from({ length: 2100 }, () => ({ note: 'x'.repeat(10_000) }));
  const context = sampleContext({ rows });
  await run('FOREACH', { source: '{{ results.rows }}', template: '{{ loop.index }}' }, context);
  expect(context.bag.results.foreachResults).toHaveLength(2100);
  expect(context.lines[0]).toBe('info: ForEach: iterating over 2100 item(s) from "results.rows"…');
});

it.each<[type: StepType, inputs: JsonRecord]>([
  ['FOREACH', { source: 'long', template: '{{ loop.item }}' }],
  [
    'DATA_MAPPING',
    { mappings: [{ key: 'a', kind: 'rows', source: 'results.long', columns: ['{{ this }}'] }] },
  ],
])('does not go on with a long %s that was stopped', async (type, inputs) => {
  const long = Array.from({ length: 200_000 }, (_, index) => index);
  const context = { ...sampleContext({ long }), signal: AbortSignal.abort() };
  await expect(run(type, inputs, context)).rejects.toThrow(WorkflowCancelledError);
});

it('logs the results that it is told to, and no secrets', async () => {
  const results = { a: 'x'.repeat(2001), token: 't', b: { key: 's3cr3t' }, c: 1, __own: 1 };
  const context = sampleContext(results, { secretsCache: { key: 's3cr3t' } });
  const inputs = { keys: 'results.a, token,b,__own', level: 'WARN', label: 'Look' };
  await run('LOG_OUTPUT', inputs, context);
  expect(context.lines).toEqual([
    `warn: [workflow-log] Look | results.a: ${'x'.repeat(2000)}… [truncated]`,
    'warn: [workflow-log] Look | results.token: [redacted]',
    'warn: [workflow-log] Look | results.b: {\n  "key": "[redacted]"\n}',
    'info: [workflow-log] Look: logged 3 result(s).',
  ]);
});
