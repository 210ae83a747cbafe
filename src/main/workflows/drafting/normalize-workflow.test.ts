/*
 * Feeds malformed or partial model answers to normalizeGeneratedWorkflow and checks the definition
 * that comes out. The cases run the whole chain of unwrapping, step normalizing, dependency
 * pruning and result key numbering, not its parts in isolation. No previous workflow is passed, so
 * they cover fresh generation, where dependencies that lead nowhere are removed.
 */
import { expect, it } from 'vitest';

import type { StepType } from '#shared/step-types';
import { stepResultKeys } from '#shared/workflow/step-result-keys';

import { normalizeGeneratedWorkflow } from './normalize-workflow';

/**
 * The prompt is empty because it only serves to name the workflow, which these cases do not look
 * at.
 */
const stepsOf = (...steps: unknown[]) => normalizeGeneratedWorkflow({ steps }, '').steps;

it('finds the definition in every kind of answer', () => {
  const steps = [{ type: 'http' }];
  // The third answer has a null workflow, so unwrapping has to fall back to the object around it.
  for (const answer of [{ steps }, { workflow: { steps } }, { workflow: null, steps }]) {
    expect(normalizeGeneratedWorkflow(answer, 'x').steps).toMatchObject([{ name: 'HTTP Request' }]);
  }
  // A bare array is not taken for a list of steps. Like text and null, it yields an empty list
  // instead of an exception, which generateWorkflow relies on for its own message.
  for (const answer of [steps, 'text', null]) {
    expect(normalizeGeneratedWorkflow(answer, 'x').steps).toEqual([]);
  }
});

it('gives every setting a value in range', () => {
  const prompt = '  Fetch the open   issues from the tracker every morning ';
  const given = {
    id: 'default-workflow',
    maxRetries: -1,
    timeoutMinutes: '45.5',
    executionMode: 'dag',
    notifications: { onSuccess: 'false', channels: ['Slack', 'sms', 'slack'] },
    variables: { 'not a name': 1 },
  };
  // The name is the first six words of the prompt with the spacing collapsed. "45.5" is rounded to
  // 46 and -1 is raised to 0. The text "false" does not switch onSuccess off, so its default of
  // true stands. Channels are lowercased, then "sms" is dropped and the second "slack" merged.
  const workflow = normalizeGeneratedWorkflow(given, prompt);
  expect(workflow).toMatchObject({
    name: 'Fetch the open issues from the',
    maxRetries: 0,
    timeoutMinutes: 46,
    executionMode: 'DAG',
    notifications: { onStart: false, onSuccess: true, onFailure: true, channels: ['slack'] },
    variables: {},
    contract: { inputs: [], outputs: [] },
  });
  // An id given by the model is ignored for the workflow itself, unlike the ids of steps.
  expect(workflow.id).toMatch(/^WF\d+$/);
  const named = (text: string) => normalizeGeneratedWorkflow({}, text).name;
  expect(named(' ')).toBe('Generated Workflow');
  // One character above the limit of 60, so 57 are kept and an ellipsis follows.
  expect(named('x'.repeat(61))).toBe(`${'x'.repeat(57)}…`);
});

it('gives steps ids of their own, and dependencies on real steps only', () => {
  const [dotted, first, second, numbered] = stepsOf(
    { id: 'fetch.data', dependsOn: ['fetch.data', 'fetch.data', 'gone', 5] },
    { id: 'fetch', dependsOn: ['fetch.data'], timeoutSeconds: 0, retryCount: 25 },
    { id: 'fetch', timeoutSeconds: null, retryCount: null },
    { id: 4 },
  );
  expect(dotted).toMatchObject({ id: 'fetch-data', type: 'DATA_MAPPING', name: 'Map Data' });
  // Of its four entries two name the step itself once cleaned and the others name no step. With
  // nothing left the property is absent, not an empty array.
  expect(dotted).not.toHaveProperty('dependsOn');
  // The dependency was written with a dot and still finds the cleaned id. A timeout of 0 is raised
  // to 1 and 25 retries are lowered to 20.
  expect(first).toMatchObject({ dependsOn: ['fetch-data'], timeoutSeconds: 1, retryCount: 20 });
  // The suffix is random, so only its shape can be checked. Null counts as not given: the timeout
  // gets its default and the retries are left off.
  expect(second).toMatchObject({ id: expect.stringMatching(/^fetch-\d{4}$/), timeoutSeconds: 300 });
  expect(second).not.toHaveProperty('retryCount');
  expect(numbered?.id).toMatch(/^ST\d+$/);
});

it('completes the lanes of conditions, and drops those of other steps', () => {
  const rules = [
    { variable: '{{ results.status }}', operator: '==', value: 200 },
    { variable: 'results.score', operator: '>=', value: '80' },
  ];
  const [condition, choice, other] = stepsOf(
    { type: 'CONDITION', inputs: { a: 1 }, branches: [{ kind: 'else' }] },
    { type: 'SWITCH', branches: [{ condition: { match: 'any', rules } }, { label: '' }] },
    { type: 'DELAY', branches: [{}] },
  );
  // The lone else lane gets an empty "when" put in front of it, and the inputs are emptied because
  // a condition keeps its rules in its lanes.
  expect(condition).toMatchObject({
    inputs: {},
    branches: [
      { kind: 'when', label: 'True', condition: { match: 'all', rules: [] } },
      { kind: 'else', label: 'True' },
    ],
  });
  const tested = [
    { variable: 'results.status', operator: 'equals', value: '200' },
    { variable: 'results.score', operator: 'greaterThanOrEqual', value: '80' },
  ];
  // Neither given lane names a kind, so both are "when" and the else lane is added behind them.
  // The empty label survives, since only a missing one is replaced.
  expect(choice?.branches).toMatchObject([
    { label: 'Case 1', condition: { match: 'any', rules: tested }, steps: [] },
    { label: '', kind: 'when' },
    { label: 'Default', kind: 'else' },
  ]);
  expect(other).not.toHaveProperty('branches');
});

it('keeps the steps of a loop, wherever the model wrote them', () => {
  const steps = [{ type: 'HUMAN_APPROVAL' }, { type: 'HTTP_REQUEST' }];
  const inputs = { source: 'results.bills' };
  // One loop for each place where the body is looked for: loopBody, steps and the steps inside
  // branches.
  const loops = stepsOf(
    { type: 'For each', inputs, loopBody: steps },
    { type: 'FOREACH', inputs, steps },
    { type: 'LOOP_STEPS', inputs, branches: [{ steps }] },
  );
  // All three end as LOOP_STEPS, also the one written as FOREACH, because a body was found. The
  // approval is kept and gets its default timeout, as text.
  for (const loop of loops) {
    expect(loop).toMatchObject({
      type: 'LOOP_STEPS',
      inputs,
      loopBody: [{ type: 'HUMAN_APPROVAL', inputs: { timeoutMinutes: '1440' } }, steps[1]],
    });
  }
  // Without steps to repeat the type stays as written.
  expect(stepsOf({ type: 'FOREACH', inputs })[0]?.type).toBe('FOREACH');
});

it('asks a model to do what no step fits', () => {
  const [step] = stepsOf({ type: 'CUSTOM', inputs: { note: 'Find the cheapest offer' } });
  expect(step).toMatchObject({
    type: 'AI_TRANSFORM',
    inputs: { prompt: 'Find the cheapest offer' },
  });
});

it('gives no two steps the same result key', () => {
  const ai = { type: 'AI_TRANSFORM' };
  // The condition stands second so that its lanes are numbered in tree order, between the first
  // step and those after it.
  const steps = stepsOf(
    ai,
    { type: 'CONDITION', branches: [{ steps: [ai] }, { kind: 'else', steps: [ai] }] },
    { type: 'DATABASE_FETCH' },
    { type: 'DATABASE_FETCH' },
    { type: 'HTTP_REQUEST' },
    { type: 'HTTP_REQUEST' },
    { type: 'VARIABLE_SET', inputs: { key: 'Summary' } },
    { type: 'VARIABLE_SET', inputs: { key: 'summary' } },
    { type: 'GIT_PUSH' },
    { type: 'GIT_PUSH' },
    { type: 'TASK_EXECUTION' },
    { type: 'TASK_EXECUTION' },
  );
  const keyOf = (step: (typeof steps)[number]) => stepResultKeys(step)[0];
  // "Summary" and "summary" collide, so the comparison ignores case while the first spelling is
  // kept. TASK_EXECUTION is the exception here: both steps report totalEdits.
  expect(steps.map(keyOf)).toEqual([
    'aiResult',
    undefined,
    'databaseFetch',
    'databaseFetch2',
    'httpResponse',
    'httpResponse2',
    'Summary',
    'summary2',
    'gitPush',
    'gitPush2',
    'totalEdits',
    'totalEdits',
  ]);
  // Numbering continues from the top level into the lanes, even though only one of the two lanes
  // runs.
  const lanes = steps[1]?.branches?.flatMap((lane) => lane.steps) ?? [];
  expect(lanes.map(keyOf)).toEqual(['aiResult2', 'aiResult3']);
});

it('says under which key a step publishes', () => {
  const keys: Partial<Record<StepType, string>> = {
    AI_PROMPT_ANALYSIS: 'analysis',
    PDF_ANALYSIS: 'pdfText',
    TASK_GENERATION: 'generatedTaskCount',
    AGENTIC_CODING: 'agenticSummary',
    SWARM_ORCHESTRATION: 'swarm',
    BUILD_VERIFICATION: 'buildOk',
    SECURITY_SCAN: 'securityFindings',
    CHANNEL_REPLY: 'replied',
    GIT_INSPECT: 'repositoryInspection',
    HUMAN_APPROVAL: 'approved',
    DATABASE_SQL: 'databaseCustom',
  };
  // The key "!" holds no usable character, so seedResultKey has to supply the usual one. Each type
  // occurs once, which keeps number suffixes out of the expected keys.
  const steps = stepsOf(
    ...Object.keys(keys).map((type) => ({ type, outputs: { resultKey: '!' } })),
  );
  expect(steps.map((step) => step.outputs.resultKey)).toEqual(Object.values(keys));
});
