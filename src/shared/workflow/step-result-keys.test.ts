/*
 * Checks that the result keys of a step can be told from its inputs and outputs alone, without
 * running it. The rows cover default keys, renamed ones, and names that are refused so that the
 * default returns.
 */
import { expect, test } from 'vitest';

import type { StepType } from '#shared/step-types';
import type { JsonRecord } from '#shared/workflow/json-value';
import { sampleStep } from '#shared/workflow/samples';
import { stepResultKeys } from '#shared/workflow/step-result-keys';

/**
 * rows('orders') gives orders, ordersRows, ordersFirst and so on, six keys with the bare one in
 * front.
 */
const rows = (key: string) =>
  ['', 'Rows', 'First', 'Columns', 'Count', 'Affected'].map((suffix) => key + suffix);

// Some rows fix an order of precedence: an empty resultKey still hides outputKey, so approval
// falls back to "approved", and responseKey wins over outputKey. The third template without a key
// gets its position as a suffix, renderedTemplate3.
test.each<[StepType, JsonRecord, JsonRecord, string[]]>([
  ['AGENTIC_CODING', {}, {}, ['agenticSummary', 'totalEdits']],
  ['AGENTIC_CODING', {}, { resultKey: 'review' }, ['review', 'totalEdits']],
  ['DATABASE_FETCH', { outputKey: 'orders' }, {}, rows('orders')],
  ['DATABASE_FETCH', { outputKey: '9' }, {}, rows('databaseFetch')],
  ['MCP_TOOL', { connectorId: 'orvane.database.1', toolName: 'fetch-rows' }, {}, rows('mcpResult')],
  [
    'MCP_TOOL',
    { connectorId: 'orvane.database.1', toolName: 'describe-schema' },
    {},
    ['mcpResult'],
  ],
  ['QR_CODE', {}, {}, ['qrCode']],
  ['QR_CODE', { outputPath: 'a.png' }, {}, ['qrCode', 'qrCodePath']],
  [
    'HUMAN_APPROVAL',
    {},
    { resultKey: '', outputKey: 'x' },
    ['approved', 'approvedReason', 'approvedNote'],
  ],
  ['HUMAN_APPROVAL', {}, { outputKey: 'ok' }, ['ok', 'okReason', 'okNote']],
  [
    'TEMPLATE_RENDER',
    { templates: [{}, { outputKey: 'invoice' }, {}] },
    {},
    ['renderedTemplate', 'invoice', 'renderedTemplate3'],
  ],
  [
    'SUB_WORKFLOW',
    { outputMapping: '{"total": "a", "subWorkflow": "b"}' },
    {},
    ['subWorkflow', 'total'],
  ],
  ['SUB_WORKFLOW', { outputMapping: '{' }, {}, ['subWorkflow']],
  ['DATA_MAPPING', { mappings: [{ key: 'a' }, 5, { key: '1' }] }, {}, ['a']],
  ['DATA_MAPPING', { mappings: '[{"key": "a"}]' }, {}, []],
  ['HTTP_REQUEST', { responseKey: 'page', outputKey: 'other' }, {}, ['page']],
  ['DELAY', { outputKey: 'x' }, { resultKey: 'x' }, []],
])('%s with %j and %j', (type, inputs, outputs, keys) => {
  // toEqual also compares the order, which matters because the primary key must come first.
  expect(stepResultKeys(sampleStep('s', type, inputs, { outputs }))).toEqual(keys);
});
