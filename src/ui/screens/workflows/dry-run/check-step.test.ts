/*
 * Checks steps by themselves, with sample workflows and no Angular setup. Most cases sit in a
 * table that compares the status and all messages at once; the last test looks at how the order of
 * steps decides which results are available.
 */
import type { WorkflowStep } from '#shared/workflow/definition';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { type StepSetting, checkStep } from './check-step';

const fine: StepSetting['agent'] = { status: undefined, hint: '' };
/**
 * Sound by default, so a case changes just the part it is about; given inputs replace those of the
 * same key.
 */
const set = (inputs = {}, more: Partial<WorkflowStep> = {}) =>
  sampleStep('s', 'VARIABLE_SET', { key: 'total', value: '1', ...inputs }, more);

function check(step: WorkflowStep, { agent = fine, containers = [] as WorkflowStep[] } = {}) {
  const { status, errors, warnings } = checkStep(step, {
    workflow: sampleWorkflow([step]),
    containers,
    agent,
  });
  // One flat list, so toEqual also catches a message too many and a wrong order: ['pass'] means no
  // errors and no warnings.
  return [status, ...errors, ...warnings];
}

describe('the check of a step', () => {
  const off = sampleStep('Outer', 'CONDITION', {}, { enabled: false });

  // The table is built while tests are collected, so each check in it has run before the first
  // test starts.
  it.each<[string, unknown[], unknown[]]>([
    ['says nothing about a sound step', check(set()), ['pass']],
    [
      'tells of a disabled step, and not of those around it',
      check(set({}, { enabled: false }), { containers: [off] }),
      ['warn', 'This step is disabled and will be skipped during execution.'],
    ],
    [
      'names the disabled step around it',
      check(set(), { containers: [off, sampleStep('Inner', 'LOOP_STEPS')] }),
      ['warn', 'This step is unreachable because parent step "Outer" is disabled.'],
    ],
    [
      'fails for want of an agent alone',
      check(set(), { agent: { status: 'error', hint: 'No agent.' } }),
      ['fail', 'No agent.'],
    ],
    [
      'begins the warnings with the agent',
      check(set({}, { enabled: false }), { agent: { status: 'warning', hint: 'Other model.' } }),
      ['warn', 'Other model.', expect.stringContaining('disabled')],
    ],
    [
      'wants lanes in a control step',
      check(sampleStep('s', 'SWITCH', {}, { branches: [] })),
      ['warn', 'This control step has no branch lanes configured.'],
    ],
  ])('%s', (_case, found, expected) => expect(found).toEqual(expected));

  it('misses a result that no earlier step gives', () => {
    const edit = sampleStep('edit', 'TASK_GENERATION');
    const plan = sampleStep('plan', 'IMPLEMENTATION_PLAN');
    // The arguments give the order of steps in the workflow. With edit first, the plan comes too
    // late; with plan first, its result is there.
    const missing = (...steps: WorkflowStep[]) =>
      checkStep(edit, { workflow: sampleWorkflow(steps), containers: [], agent: fine }).warnings;
    expect(missing(edit, plan)).toContainEqual(
      'Input "results.implementationPlan" is not available before this step in the current canvas context.',
    );
    expect(missing(plan, edit)).toEqual([]);
  });
});
