/*
 * Checks which steps the analysis links, which references it calls broken, and how both appear in
 * the prompt text. The first and the last test share one workflow, so a change to its steps
 * affects the expected objects as well as the expected text. The test in between builds its own
 * steps to cover reads inside a control step.
 */
import { expect, test } from 'vitest';

import {
  analyzeWorkflowDependencies,
  formatDependencyContext,
} from '#shared/workflow/dependency-analysis';
import { sampleStep as step, sampleWorkflow } from '#shared/workflow/samples';

const set = (id: string, key: string, value = '') => step(id, 'VARIABLE_SET', { key, value });
const lane = (id: string, key: string) => ({
  id,
  label: '',
  kind: 'when' as const,
  steps: [set(id, key)],
});

/**
 * Both lanes of `if` set `choice`, so it is expected as a result of `if` itself. `late` is set by
 * the last step, after `write` has read it, which makes that reference broken. `__each_item` has
 * no producer either but is not expected among the broken ones.
 */
const workflow = sampleWorkflow([
  step('analyse', 'AI_PROMPT_ANALYSIS'),
  step('if', 'CONDITION', {}, { branches: [lane('a', 'choice'), lane('b', 'choice')] }),
  step('write', 'AI_TRANSFORM', {
    prompt: '{{ results.analysis.summary }} {{ results.choice }} {{ results.__each_item }}',
    context: ['{{ results.analysis }} {{ results.late }} {{ results.late }}'],
  }),
  set('last', 'late'),
]);

test('each step names its producers, and a result that comes too late is broken', () => {
  const { steps, brokenReferences } = analyzeWorkflowDependencies(workflow);
  // `consumedKeys` holds whole paths in the order in which they are met, without repeats. `late`
  // is among them although no earlier step produces it.
  expect(steps[2]).toEqual({
    stepId: 'write',
    stepName: 'write',
    stepType: 'AI_TRANSFORM',
    order: 3,
    producers: ['analyse', 'if'],
    consumedKeys: ['analysis.summary', 'choice', '__each_item', 'analysis', 'late'],
    producedKeys: ['aiResult'],
  });
  // `late` stands twice in the same input but is reported once.
  expect(brokenReferences).toEqual([
    {
      consumerStepId: 'write',
      consumerStepName: 'write',
      inputKey: 'context',
      referencedKey: 'late',
      availablePredecessorKeys: ['analysis', 'choice'],
    },
  ]);
});

test('conditions and the steps in lanes read results too', () => {
  // `as const` keeps `isTrue` a literal type. The spread below then makes a mutable array of the
  // readonly tuple, as the condition type requires.
  const rules = [{ variable: 'results.analysis.score', operator: 'isTrue', value: '' }] as const;
  const condition = { match: 'all' as const, rules: [...rules] };
  const tell = step('tell', 'LOG_OUTPUT', { message: '{{ results.seen }}' });
  // `steps` replaces the step that `lane` made, so the key `b` is never set.
  const branches = [{ ...lane('a', 'b'), condition, steps: [tell] }];
  // The analysis sorts by `order`, so the steps are numbered 1 to 3 to put both producers before
  // `if`.
  const text = formatDependencyContext({
    steps: [
      step('analyse', 'AI_PROMPT_ANALYSIS'),
      set('see', 'seen'),
      step('if', 'CONDITION', {}, { branches }),
    ].map((each, index) => ({ ...each, order: index + 1 })),
  });
  expect(text).toContain('read by: "if" reads results.analysis.score');
  // `tell` is not a top-level step, so its read is credited to `if`, which contains it.
  expect(text).toContain('read by: "if" reads results.seen');
});

test('the output map lists readers below their producer', () => {
  expect(formatDependencyContext(workflow)).toBe(
    `# Current output map — what each step produces and which later steps read it
Changing or removing a step means every reader listed against it must be updated in the same edit.

- Step 1 "analyse" (AI_PROMPT_ANALYSIS) produces: analysis
    read by: "write" reads results.analysis.summary, results.analysis
- Step 2 "if" (CONDITION) produces: choice
    read by: "write" reads results.choice
- Step 3 "write" (AI_TRANSFORM) produces: aiResult
    read by: nothing downstream reads this step
- Step 4 "last" (VARIABLE_SET) produces: late
    read by: nothing downstream reads this step

ALREADY BROKEN in the current workflow — fix these too:
- Step "write" input "context" references {{ results.late }}, which nothing before it produces.`,
  );
  expect(formatDependencyContext({ steps: [] })).toBe('');
});
