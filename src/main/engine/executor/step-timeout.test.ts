import { expect, test } from 'vitest';

import type { StepType } from '#shared/step-types';
import type { JsonRecord } from '#shared/workflow/json-value';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { settingsRepo } from '../../database/repos/settings-repo';
import { workflowRepo } from '../../database/repos/workflow-repo';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { getStepHandler } from '../../steps/handlers';
import { backoffForAttempt } from './backoff';
import { stepTimeoutSeconds } from './step-timeout';

useTemporaryDatabase();

const context = sampleContext(
  { minutes: 45 },
  {},
  { workflow: sampleWorkflow([], { timeoutMinutes: 90 }) },
);
const seconds = async (type: StepType, inputs: JsonRecord, timeoutSeconds: number) => {
  const step = sampleStep('a', type, inputs, { timeoutSeconds });
  return stepTimeoutSeconds(step, context, await getStepHandler(type));
};

test.each<[type: StepType, inputs: JsonRecord, own: number, expected: number]>([
  ['LOG_OUTPUT', {}, 30, 30],
  ['AGENTIC_CODING', {}, 60, 1800],
  ['AGENTIC_CODING', {}, 3600, 3600],
  ['HTTP_REQUEST', {}, 30, 60],
  ['DELAY', { duration: '1000' }, 300, 1005],
  ['DELAY', {}, 300, 300],
  ['LOOP_STEPS', {}, 300, 5400],
  ['HUMAN_APPROVAL', { timeoutMinutes: 30 }, 300, 1805],
  ['HUMAN_APPROVAL', { timeoutMinutes: '{{ results.minutes }}' }, 300, 2705],
  ['HUMAN_APPROVAL', {}, 300, 305],
  ['SWARM_ORCHESTRATION', { agents: 'a\nb\nc\nd', approvalMode: 'Between-Agents' }, 300, 1215],
  ['SWARM_ORCHESTRATION', { agents: '["a"]', approvalMode: 'before-final' }, 300, 605],
])('%s with %j has the time that it needs', async (type, inputs, own, expected) => {
  expect(await seconds(type, inputs, own)).toBe(expected);
});

test('an approval that can be answered from afar waits for that long', async () => {
  settingsRepo.set('remoteApprovals.enabled', 'true');
  settingsRepo.set('remoteApprovals.windowHours', '2');
  expect(await seconds('HUMAN_APPROVAL', {}, 300)).toBe(2 * 3600 + 5);
});

test('attempts wait longer and longer, up to half a minute', () => {
  expect([0, 1, 2, 3, 9].map((attempt) => backoffForAttempt(attempt, 0))).toEqual([
    0, 10_000, 30_000, 30_000, 30_000,
  ]);
  expect(backoffForAttempt(1, 1)).toBe(12_000);
});

test('a call has the time of the workflow that it calls', async () => {
  const called = sampleWorkflow([sampleStep('a', 'LOG_OUTPUT')], {
    id: 'called',
    timeoutMinutes: 30,
  });
  const jsonContent = JSON.stringify(called);
  const version = called.workflowVersion;
  workflowRepo.saveVersioned({ ...called, version, jsonContent, action: 'updated' });
  const inputs = { workflowId: 'called', workflowVersion: version };
  expect(await seconds('SUB_WORKFLOW', inputs, 300)).toBe(1800);
  expect(await seconds('SUB_WORKFLOW', {}, 300)).toBe(7200);
});
