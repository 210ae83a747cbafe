/*
 * Describes the loop that renders one text template for each element of a list and gathers the
 * texts under a single result key. It suits plain rendering; the loop in loop-steps.ts runs nested
 * steps per item instead. Both share the same list field and the same way of naming the source.
 */
import { resultKeyField } from '#shared/steps/editor-fields';
import { required, rules } from '#shared/steps/input-rules';
import { listSourceField } from '#shared/steps/loop/list-source-field';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * The source is written as a bare key or path, such as results.items, without the braces that the
 * template needs; bareReferences marks it as such, so a new input of that kind has to be listed
 * there too. Only outputKey has a default, which means that a freshly drafted step fails
 * validation until its source is filled in.
 */
export const facts: StepFacts = {
  contract: {
    type: 'FOREACH',
    title: 'For-Each Loop',
    category: 'control',
    description: 'Iterates an array result and executes templates per item.',
    inputs: {
      source: 'results.items',
      template: '{{ results.__each_item }}',
      outputKey: 'foreachResults',
    },
    requiredInputs: ['source'],
    outputs: [
      { key: 'foreachResults', type: 'array', description: 'Aggregated array of loop results' },
    ],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  draftName: 'For Each',
  spellings: ['FOREACH'],
  resultKeys: byOutputKey('foreachResults'),
  validate: rules(
    'ForEach',
    required(
      'source',
      'requires a source — the result key or path of the array/object to iterate (e.g. "myList" or "results.items").',
    ),
  ),
  bareReferences: ['source'],
  barePaths: true,
  defaultInputs: { outputKey: 'foreachResults' },
  forModels: {
    does: 'iterate a list result and render one item per element',
    inputs: {
      source: 'results.items',
      template: '{{ results.__each_index }} - {{ results.__each_item }}',
      outputKey: 'foreachResults',
    },
  },
  editor: {
    group: 'flow',
    description: 'Writes one text for each item of a list.',
    icon: 'list',
    alsoFoundAs: 'repeat, each, every, list',
    inputs: [
      listSourceField,
      {
        key: 'template',
        label: 'Text for each item',
        kind: 'textarea',
        required: true,
        placeholder: '{{ loop.index }}. {{ loop.item }}',
        help: 'To take the items as they are, write {{ loop.item }}.',
      },
      resultKeyField('foreachResults'),
    ],
  },
};
