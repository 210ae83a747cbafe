/*
 * Describes the loop that runs a nested sequence of steps once per item of a list. The steps to
 * run are held in loopBody on the step itself, not among its inputs, which is why neither the
 * contract nor the form lists them and a rule of its own has to check for them.
 */
import { resultKeyField } from '#shared/steps/editor-fields';
import { fault, required, rules } from '#shared/steps/input-rules';
import { listSourceField } from '#shared/steps/loop/list-source-field';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * A missing loopBody and an empty one are treated alike: both have no length that counts as true,
 * so the loop is refused before a run. The source rule comes first in the list, and a new loop
 * with neither source nor steps breaks both rules.
 */
export const facts: StepFacts = {
  contract: {
    type: 'LOOP_STEPS',
    title: 'Loop',
    category: 'control',
    description:
      'Runs a nested sequence of steps once per item of an array, each iteration persisted and independently resumable — a crash mid-loop resumes at the first unfinished item.',
    inputs: { source: 'results.items', outputKey: 'loopResults' },
    requiredInputs: ['source'],
    outputs: [
      {
        key: 'loopResults',
        type: 'array',
        description: "Each iteration's declared step outputs, in order",
      },
    ],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  resultKeys: byOutputKey('loopResults'),
  validate: rules(
    'Loop',
    required(
      'source',
      'requires a source — the result key or path of the array to iterate (e.g. "myList" or "results.items").',
    ),
    fault((step) =>
      step.loopBody?.length
        ? undefined
        : 'has no steps to run per item — add at least one step inside the loop.',
    ),
  ),
  bareReferences: ['source'],
  barePaths: true,
  editor: {
    group: 'flow',
    label: 'Loop',
    description: 'Runs the steps inside it once for every item of a list.',
    icon: 'refresh',
    alsoFoundAs: 'repeat, again, each, every, for, iterate, several times',
    inputs: [listSourceField, resultKeyField('loopResults')],
  },
};
