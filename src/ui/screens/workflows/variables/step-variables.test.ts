/*
 * Checks what variablesForStep offers at different places in a workflow, and what contractFor and
 * nodeContractTitle say about a single step. One shared list with a condition and a loop serves
 * both execution modes, so the same step can be asked about by order and by dependencies.
 */
import type { StepType } from '#shared/step-types';
import type { WorkflowStep } from '#shared/workflow/definition';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { contractFor, nodeContractTitle } from './step-contract';
import { variablesForStep } from './step-variables';

/**
 * The key serves as the step's id and as the name of the variable it sets, so the expected results
 * below read like step ids.
 */
const set = (key: string, more: Partial<WorkflowStep> = {}) =>
  sampleStep(key, 'VARIABLE_SET', { key }, more);
const lane = (id: string, ...steps: WorkflowStep[]) => ({
  id,
  label: '',
  kind: 'when' as const,
  steps,
});

/**
 * Both lanes set 'both', but 'inYes' and 'inNo' are each set in one lane. After the condition only
 * 'both' is certain. In DAG mode 'last' waits for 'choice' alone, and 'each' for nothing.
 */
const steps = [
  set('first'),
  sampleStep(
    'choice',
    'CONDITION',
    {},
    {
      branches: [lane('yes', set('both'), set('inYes')), lane('no', set('both'), set('inNo'))],
    },
  ),
  sampleStep('each', 'LOOP_STEPS', {}, { loopBody: [set('body'), set('second')] }),
  set('last', { dependsOn: ['choice'] }),
];

describe('what a step can read', () => {
  // In order, 'second' gets 'first', then 'both' from the condition, then 'body' from its own
  // loop. By dependencies only 'body' remains, because 'each' waits for no step. An unknown id
  // gives no results.
  it.each([
    ['SEQUENTIAL', 'first', []],
    ['SEQUENTIAL', 'inNo', ['first', 'both']],
    ['SEQUENTIAL', 'second', ['first', 'both', 'body']],
    ['DAG', 'last', ['both']],
    ['DAG', 'second', ['body']],
    ['SEQUENTIAL', 'nowhere', []],
  ] as const)('in %s mode, of the steps before "%s"', (executionMode, id, keys) => {
    const groups = variablesForStep(sampleWorkflow(steps, { executionMode }), id);
    const results = groups.find(({ label }) => label === 'From earlier steps')?.items ?? [];
    // Compares the order as well as the tokens.
    expect(results.map(({ token }) => token)).toEqual(keys.map((key) => `results.${key}`));
    // Of the ids in the table, only 'second' lies inside the loop.
    expect(groups.some(({ label }) => label === 'Loop context')).toBe(id === 'second');
  });

  it('knows the error where it is handled', () => {
    const workflow = sampleWorkflow([
      sampleStep(
        'guard',
        'ERROR_HANDLER',
        {},
        { branches: [lane('try', set('risk')), { ...lane('catch', set('tell')), kind: 'else' }] },
      ),
    ]);
    const offers = (id: string) =>
      variablesForStep(workflow, id).some(({ items }) =>
        items.some(({ token }) => token === 'results.workflowError'),
      );
    // The error is offered in the lane of kind 'else', not in the one whose step may fail.
    expect([offers('risk'), offers('tell')]).toEqual([false, true]);
  });

  it('names the inputs and the variables of the workflow', () => {
    const tokens = variablesForStep(
      sampleWorkflow(steps, {
        variables: { region: 'EU' },
        contract: {
          inputs: [{ key: 'customer', type: 'string', required: true, description: '' }],
          outputs: [],
        },
      }),
      'first',
    ).flatMap(({ items }) => items.map(({ token }) => token));
    expect(tokens).toEqual(expect.arrayContaining(['variables.region', 'input.params.customer']));
  });
});

describe('the contract of a step', () => {
  const titleOf = (type: StepType) => nodeContractTitle(sampleStep('s', type));

  it('sums up what a step reads, gives and holds', () => {
    expect(titleOf('HTTP_REQUEST')).toBe('Inputs: input.params, results\nOutputs: httpResponse');
    expect(titleOf('CONDITION')).toMatch(/\nBranches: None$/);
    expect(titleOf('LOOP_STEPS')).toMatch(/\nLoop body: 0 step\(s\)$/);
  });

  it('has the results that the texts of a step name, each once', () => {
    // Here results.total stands in two inputs but is expected once, and results.user.name keeps
    // its full path.
    const body = '{{ results.user.name }}: {{ results.total }}';
    const step = sampleStep('s', 'LOG_OUTPUT', { message: body, title: '{{ results.total }}' });
    const tokens = contractFor(step).reads.map(({ token }) => token);
    expect(tokens.filter((token) => token.startsWith('results.'))).toEqual([
      'results.user.name',
      'results.total',
    ]);
  });

  it('is worked out once for each state of a step', () => {
    const step = set('total');
    // toBe compares identity, so a contract worked out again would fail even with equal content.
    expect(contractFor(step)).toBe(contractFor(step));
    // The copy is a new object and so a new cache key, which lets the new name reach the hint.
    const renamed = { ...step, name: 'Sum' };
    expect(contractFor(renamed).produces).toEqual([
      { token: 'total', label: 'total', hint: 'Published by "Sum"' },
    ]);
  });
});
