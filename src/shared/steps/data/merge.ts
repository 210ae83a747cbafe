import { fault, option, rules } from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { stringInput } from '#shared/workflow/step-inputs';

export const mergeStep: StepFacts = {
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
  validate: rules(
    'Merge',
    fault((step) => {
      const sources = stringInput(step, 'sources').split(/[\n,]/);
      return sources.filter((source) => source.trim()).length < 2
        ? 'requires at least two result sources.'
        : undefined;
    }),
    option('strategy', 'object', 'array', 'concat', 'merge', 'first'),
    option('requireAll', 'true', 'false'),
  ),
};
