/*
 * Checks how normaliseStepInputs completes the inputs of a step: a default goes in where an input
 * is missing, null, empty or 0, and the corrections of the step type are laid over the result
 * last. The table compares the inputs named in its third column, and the closing test looks at
 * keys that must be absent.
 */
import { expect, test } from 'vitest';

import type { StepType } from '#shared/step-types';
import type { JsonRecord } from '#shared/workflow/json-value';
import { normaliseStepInputs } from '#shared/workflow/step-input-defaults';

test.each<[StepType, JsonRecord, JsonRecord]>([
  ['DATABASE_FETCH', { limit: 0 }, { limit: '500', filters: '[]' }],
  ['DATABASE_FETCH', { limit: 25, table: 'a' }, { limit: 25, table: 'a' }],
  ['KNOWLEDGE_CLEANUP', { dryRun: false }, { dryRun: false, source: 'any' }],
  [
    'REPOSITORY_CLONE',
    { repositoryUrl: ' https://a/b ', branch: 'dev' },
    {
      sourceMode: 'configured',
      repositories: [{ url: 'https://a/b', name: '', branch: 'dev', primary: true }],
      branch: 'dev',
    },
  ],
  ['REPOSITORY_CLONE', { repositoryUrl: 'a', repositories: [] }, { repositories: [] }],
  ['HTTP_REQUEST', { method: 'post' }, { method: 'POST', sourceMode: 'manual', pathParams: [] }],
  ['HTTP_REQUEST', { integrationId: 'i' }, { method: 'GET', sourceMode: 'integration' }],
  ['HTTP_REQUEST', { method: '' }, { method: '' }],
  ['NOTIFICATION', { channels: 'desktop' }, { channels: ['toast'] }],
  ['NOTIFICATION', { channels: [] }, { channels: [] }],
  ['SWARM_ORCHESTRATION', { approvalMode: 'between-agents' }, { approvalMode: 'before-final' }],
  [
    'SWARM_ORCHESTRATION',
    { approvalMode: 'between-agents', mode: 'Sequential', prompt: 'p' },
    { approvalMode: 'between-agents', mode: 'Sequential', task: 'p' },
  ],
])('%s with %j', (type, given, inputs) => {
  // toMatchObject lets further defaults pass unmentioned, but arrays must agree in length, so an
  // expected [] proves that no entry was added.
  expect(normaliseStepInputs(type, given)).toMatchObject(inputs);
});

// toMatchObject cannot show that a key is missing, hence the direct checks. The empty remote stays
// because GIT_PULL has no default for it.
test('names no second source for data that is given, and leaves other types alone', () => {
  expect(normaliseStepInputs('DATA_VALIDATE', { data: 'x' })).not.toHaveProperty('source');
  expect(normaliseStepInputs('REPOSITORY_CLONE', {})).not.toHaveProperty('repositories');
  expect(normaliseStepInputs('GIT_PULL', { remote: '' })).toEqual({ remote: '' });
});
