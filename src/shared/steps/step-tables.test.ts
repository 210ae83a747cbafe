/*
 * Checks the step catalogue as a whole, so that a new type is covered without a test of its own.
 * Each contract's example inputs are made into a sample step, which is then run through the result
 * keys and the input rules.
 */
import { expect, test } from 'vitest';

import { STEP_TYPES } from '#shared/step-types';
import { formatStepContractsPrompt, STEP_CONTRACTS } from '#shared/steps/step-tables';
import { sampleStep } from '#shared/workflow/samples';
import { stepResultKeys } from '#shared/workflow/step-result-keys';
import { validateWorkflowStepInputs } from '#shared/workflow/workflow-schema';

const contracts = Object.entries(STEP_CONTRACTS);

test('every type of step has its contract', () => {
  expect(contracts.map(([type]) => type).toSorted()).toEqual(STEP_TYPES.toSorted());
  // Catches facts filed under the wrong name, which the comparison of keys above would let pass.
  expect(contracts.filter(([type, contract]) => contract.type !== type)).toEqual([]);
});

test('a step with the example inputs publishes the results that its contract names', () => {
  for (const [, { type, inputs, outputs }] of contracts) {
    const published = stepResultKeys(sampleStep('s', type, inputs));
    // A step may publish more keys than its contract names, but not fewer. The type is passed
    // along so that a failure says which one it was.
    expect(published, type).toEqual(expect.arrayContaining(outputs.map((output) => output.key)));
  }
});

test('example inputs pass the rules of their type, but for what only the user can fill in', () => {
  const incomplete = contracts
    .filter(([, { type, inputs }]) => {
      return validateWorkflowStepInputs(sampleStep('s', type, inputs)).length > 0;
    })
    .map(([type]) => type);
  // The order counts here: it is that of `STEP_TYPES`. `DESKTOP_ACTION` stays listed because its
  // rule refuses any inputs.
  expect(incomplete).toEqual([
    'DATABASE_FETCH',
    'DATABASE_INSERT',
    'DATABASE_UPDATE',
    'DATABASE_DELETE',
    'DATABASE_SQL',
    'SWARM_ORCHESTRATION',
    'LOOP_STEPS',
    'SUB_WORKFLOW',
    'DESKTOP_ACTION',
  ]);
});

test('a model reads three lines about each type', () => {
  const text = formatStepContractsPrompt();
  // One heading and three lines per type. A line break within a title or description would upset
  // the count.
  expect(text.split('\n')).toHaveLength(1 + 3 * STEP_TYPES.length);
  expect(text).toContain(
    [
      '- **AI_TRANSFORM** (AI Transform): Custom AI transformation or analysis using configured prompts and context.',
      '  - Inputs: {"prompt":"Summarize: {{ input.message }}","outputKey":"aiResult"}',
      '  - Produced Outputs: results.aiResult (string: Text or structured response produced by the AI model)',
    ].join('\n'),
  );
  expect(text).toContain('  - Inputs: {}\n  - Produced Outputs: none');
});
