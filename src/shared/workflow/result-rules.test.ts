/*
 * Runs both result rules over small sample workflows and compares the complete list of messages.
 * The first table feeds uniqueResultKeys, the other two feed resultReferences, once for steps that
 * run one after another and once for steps that run by their dependencies. Because a sample step's
 * id is also its name, the expected messages quote the ids directly. An empty expected list means
 * that the workflow is accepted.
 */
import { expect, test } from 'vitest';

import type {
  ConditionRule,
  WorkflowBranch,
  WorkflowDefinition,
  WorkflowStep,
} from '#shared/workflow/definition';
import { resultReferences, uniqueResultKeys } from '#shared/workflow/result-rules';
import { sampleStep as step, sampleWorkflow } from '#shared/workflow/samples';

/**
 * The empty label makes messages name the lane by its kind, as in (branch "when"). A rule needs
 * only the fields that matter to the case, since the rest are filled in here; without a rule the
 * lane has no condition to check. The id is the kind too, so two lanes of one kind in a step would
 * share it.
 */
const lane = (
  kind: 'when' | 'else',
  steps: WorkflowStep[],
  rule?: Partial<ConditionRule>,
): WorkflowBranch => ({
  id: kind,
  label: '',
  kind,
  steps,
  condition: rule && {
    match: 'all',
    rules: [{ variable: '', operator: 'equals', value: '', ...rule }],
  },
});

/**
 * Publishes a single result under `key`. A template in `value` makes the same step a reader as
 * well.
 */
const set = (id: string, key: string, value = 'x', more?: Partial<WorkflowStep>) =>
  step(id, 'VARIABLE_SET', { key, value }, more);

// A lane's clash with an earlier step is reported twice: "first" holds sum when "a" claims it, and
// the lane's sum, shared by all lanes because there is only one, is claimed again for "if" once
// the lane has ended. In the first case the lanes don't clash, since the sum of "a" is forgotten
// before "b" is walked, but "if" then holds it against "later".
test.each<[string, WorkflowStep[], string[]]>([
  [
    'lanes may share a result, later steps may not take it again',
    [
      step(
        'if',
        'CONDITION',
        {},
        {
          branches: [lane('when', [set('a', 'sum')]), lane('else', [set('b', 'sum')])],
        },
      ),
      set('later', 'sum'),
    ],
    ['Duplicate workflow output results.sum: "if" and "later"'],
  ],
  [
    'a lane may not take a result from before',
    [
      set('first', 'sum'),
      step('if', 'CONDITION', {}, { branches: [lane('when', [set('a', 'sum')])] }),
    ],
    [
      'Duplicate workflow output results.sum: "first" and "a"',
      'Duplicate workflow output results.sum: "first" and branch output from "if"',
    ],
  ],
  [
    'a loop body may repeat a result from outside',
    [set('first', 'sum'), step('loop', 'LOOP_STEPS', {}, { loopBody: [set('in', 'sum')] })],
    [],
  ],
  [
    'several steps add to the count of edits',
    [step('tasks', 'TASK_EXECUTION'), step('code', 'AGENTIC_CODING')],
    [],
  ],
  [
    'several steps publish what nobody can rename, but each its own result',
    [
      step('build', 'BUILD_VERIFICATION'),
      step('again', 'BUILD_VERIFICATION', {}, { outputs: { resultKey: 'secondOk' } }),
      step('clone', 'REPOSITORY_CLONE', { outputKey: 'apps' }),
      step('tools', 'REPOSITORY_CLONE', { outputKey: 'apps' }),
    ],
    ['Duplicate workflow output results.apps: "clone" and "tools"'],
  ],
  [
    'a step can be at odds with itself',
    [step('map', 'DATA_MAPPING', { mappings: [{ key: 'a' }, { key: 'a' }] })],
    ['Duplicate workflow output results.a: "map" and "map"'],
  ],
])('%s', (_, steps, expected) => {
  // Spreading runs the generator to its end, so a message too many or in another order fails as
  // well.
  expect([...uniqueResultKeys(sampleWorkflow(steps))]).toEqual(expected);
});

/**
 * The message for a step that is checked in sequence. The graph table expects it too, because the
 * steps inside lanes and loop bodies are walked in sequence in either mode.
 */
const unread = (name: string, reference: string, input: string) =>
  `Step "${name}" references {{ results.${reference} }} in input "${input}", but no preceding step produces this output.`;

// A field is found through the result that holds it: order.total is looked up as order.total and
// then as order, which "first" has published. The name orders has no dot to cut at, so it doesn't
// match order. For conditions, results.rows[0].id is cut at the bracket and looked up as rows. The
// "check" step has no inputs at all and still counts as reading extractedData, whereas "table"
// brings its own data and reads nothing.
test.each<[string, WorkflowStep[], string[]]>([
  [
    'a field of an earlier result can be read, a later result cannot',
    [
      set('first', 'order'),
      set('reader', 'x', '{{ json results.order.total }} {{#each results.late}}{{/each}}'),
      set('last', 'late'),
    ],
    [unread('reader', 'late', 'value')],
  ],
  [
    'only the start of a name is not the name',
    [set('first', 'order'), set('reader', 'x', '{{ results.orders }} {{ results.constructor }}')],
    [unread('reader', 'orders', 'value'), unread('reader', 'constructor', 'value')],
  ],
  [
    'a lane does not see the results of another lane, the steps after both see what they share',
    [
      step(
        'if',
        'CONDITION',
        {},
        {
          branches: [
            lane('when', [set('a', 'shared'), set('b', 'own')]),
            lane('else', [set('c', 'shared', '{{ results.own }}')]),
          ],
        },
      ),
      set('after', 'x', '{{ results.shared }}{{ results.own }}'),
    ],
    [unread('c', 'own', 'value'), unread('after', 'own', 'value')],
  ],
  [
    'conditions read results, also elements of lists',
    [
      set('first', 'rows'),
      step(
        'if',
        'CONDITION',
        {},
        {
          branches: [
            lane('when', [], { variable: 'results.rows[0].id', value: '{{ results.gone }}' }),
            lane('else', [], { variable: 'results.gone.id' }),
          ],
        },
      ),
    ],
    [
      'Condition "if" (branch "when") rule value references {{ results.gone }} which is not produced by any preceding step.',
      'Condition "if" (branch "else") tests "results.gone.id" which is not produced by any preceding step.',
    ],
  ],
  [
    'a loop body sees the current item, what came before and the results of its loop',
    [
      set('first', 'rows'),
      step(
        'loop',
        'LOOP_STEPS',
        { source: 'rows' },
        {
          loopBody: [set('in', 'x', '{{ results.__each_item }}{{ results.loopResults }}')],
        },
      ),
      set('after', 'y', '{{ results.x }}'),
    ],
    [unread('after', 'x', 'value')],
  ],
  [
    'sources are named without braces',
    [
      step('each', 'FOREACH', { source: 'rows' }),
      step('params', 'LOOP_STEPS', { source: 'input.params.rows' }),
      step('merge', 'MERGE', { sources: 'results.a,\n b' }),
      step('check', 'DATA_VALIDATE'),
      step('table', 'TABLE_TRANSFORM', { data: '[]' }),
    ],
    [
      unread('each', 'rows', 'source'),
      unread('merge', 'a', 'sources'),
      unread('merge', 'b', 'sources'),
      unread('check', 'extractedData', 'source'),
    ],
  ],
])('in a sequence, %s', (_, steps, expected) => {
  // The sample is sequential by default and numbers the steps by their place in the list, so the
  // order written in each case is the order of the walk.
  expect([...resultReferences(sampleWorkflow(steps))]).toEqual(expected);
});

/**
 * The ids of the steps to wait for, to be passed or spread into a step's further fields.
 */
const chained = (...ids: string[]): Partial<WorkflowStep> => ({ dependsOn: ids });

// The place in the list doesn't count here: "reader" comes first and may still read far, because
// it waits for "middle", which waits for "source". "stranger" comes after "source" but waits for
// nothing, so it is refused. A key that nobody publishes gets another message than one whose
// producer was not waited for. Within one condition rule the value is checked before the variable,
// which is why the message about gone precedes the one about near, and the steps inside the lane
// follow last.
test.each<[string, WorkflowStep[], string[]]>([
  [
    'a result comes only from the steps that were waited for, however far back',
    [
      set('reader', 'x', '{{ results.far.field }}', chained('middle')),
      set('middle', 'y', '', chained('source')),
      set('source', 'far'),
      set('stranger', 'z', '{{ results.far }}'),
    ],
    [
      'Step "stranger" references {{ results.far }} in input "value", but producing step "source" is not in its dependsOn chain.',
    ],
  ],
  [
    'steps that wait for each other still read what either waited for',
    [
      set('a', 'x', '', chained('b', 'source')),
      set('b', 'y', '{{ results.far }}', chained('a')),
      set('source', 'far'),
    ],
    [],
  ],
  [
    'only a loop reads its current item',
    [
      step('each', 'FOREACH', { source: '[1]', template: '{{ results.__each_item }}' }),
      set('other', 'x', '{{ results.__each_item }}'),
    ],
    [
      'Step "other" references {{ results.__each_item }} in input "value", but no workflow step produces this output.',
    ],
  ],
  [
    'nobody reads their own result or one that does not exist',
    [set('a', 'own', '{{ results.own }}{{ results.gone }}')],
    [
      'Step "a" references its own output {{ results.own }} in input "value".',
      'Step "a" references {{ results.gone }} in input "value", but no workflow step produces this output.',
    ],
  ],
  [
    'lanes and conditions follow the same dependencies',
    [
      set('source', 'far'),
      set('other', 'near'),
      step(
        'if',
        'CONDITION',
        {},
        {
          ...chained('source'),
          branches: [
            lane('when', [set('in', 'x', '{{ results.far }}{{ results.near }}')], {
              variable: 'results.near',
              value: '{{ results.far }}{{ results.gone }}',
            }),
          ],
        },
      ),
    ],
    [
      'Condition "if" (branch "when") rule value references {{ results.gone }} which is not produced by any step.',
      'Condition "if" (branch "when") tests "results.near", but producing step "other" is not in its dependsOn chain.',
      unread('in', 'near', 'value'),
    ],
  ],
  [
    'the lane for errors sees the error',
    [
      step(
        'try',
        'ERROR_HANDLER',
        {},
        {
          branches: [
            lane('when', [set('a', 'x')]),
            lane('else', [set('b', 'x', '{{ results.workflowError.message }}')]),
          ],
        },
      ),
    ],
    [],
  ],
  [
    'a loop body sees what its loop waited for',
    [
      set('source', 'far'),
      set('other', 'near'),
      step(
        'loop',
        'LOOP_STEPS',
        { source: 'results.far' },
        {
          ...chained('source'),
          loopBody: [set('in', 'x', '{{ results.far }}{{ results.near }}')],
        },
      ),
    ],
    [unread('in', 'near', 'value')],
  ],
])('in a graph, %s', (_, steps, expected) => {
  // The mode given here replaces the sequential default of the sample and selects the walk along
  // dependencies.
  const graph: WorkflowDefinition = sampleWorkflow(steps, { executionMode: 'DAG' });
  expect([...resultReferences(graph)]).toEqual(expected);
});
