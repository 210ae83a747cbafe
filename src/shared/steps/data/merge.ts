/*
 * Declares the step that combines several earlier results into one. The sources are a single text,
 * separated by commas or line breaks, and the strategy says what is made of them. The rules ask
 * for at least two sources and for known choices; whether the named results exist is not checked
 * here.
 */
import { resultKeyField, yesNoField } from '#shared/steps/editor-fields';
import { fault, option, rules } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { stringInput } from '#shared/workflow/step-inputs';

/**
 * The strategies stand in the option rule and in the editor, where optionLabels match options by
 * position, so a new one needs an entry in all three lists, in the same place in the last two.
 */
export const facts: StepFacts = {
  contract: {
    type: 'MERGE',
    title: 'Merge Branches',
    category: 'control',
    description: 'Combines outputs from multiple predecessor branches.',
    inputs: {
      sources: 'results.branchA, results.branchB',
      strategy: 'object',
      outputKey: 'merged',
    },
    requiredInputs: ['sources'],
    outputs: [{ key: 'merged', type: 'object', description: 'Merged results object or array' }],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  safeToTry: true,
  resultKeys: byOutputKey('merged'),
  resultList: 'sources',
  validate: rules(
    'Merge',
    fault((step) => {
      const sources = stringInput(step, 'sources').split(/[\n,]/);
      // Blank pieces do not count: 'results.a,' splits into two pieces but names one source and is
      // refused, while 'results.a, results.b' passes. Repeated names are counted separately.
      return sources.filter((source) => source.trim()).length < 2
        ? 'requires at least two result sources.'
        : undefined;
    }),
    option('strategy', 'object', 'array', 'concat', 'merge', 'first'),
    option('requireAll', 'true', 'false'),
  ),
  editor: {
    group: 'flow',
    label: 'Merge Results',
    description: 'Puts the results of several steps together.',
    icon: 'layers',
    alsoFoundAs: 'combine, join, together',
    inputs: [
      {
        key: 'sources',
        label: 'Results',
        kind: 'textarea',
        required: true,
        placeholder: 'results.summary\nresults.table',
        help: 'At least two, one a line.',
      },
      {
        key: 'strategy',
        label: 'Make',
        kind: 'select',
        options: ['object', 'array', 'concat', 'merge', 'first'],
        optionLabels: [
          'One record with each result under its name',
          'A list of the results',
          'One list from several lists',
          'One record from several records',
          'The first result that exists',
        ],
      },
      yesNoField('requireAll', 'When a result is missing', [
        'true',
        'Fail the step',
        'Go on without it',
      ]),
      resultKeyField('merged'),
    ],
  },
};
