/*
 * Declares the try/catch step as plain data, with a rule for its one choice and a result key that
 * follows the step's own input.
 */
import { yesNoField } from '#shared/steps/editor-fields';
import { option, rules } from '#shared/steps/input-rules';
import { keyed } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * The result key is read from inputs.errorKey, so renaming it there renames the result. The name
 * 'workflowError' is repeated in the contract's inputs and outputs, in resultKeys and in the
 * placeholder, and these have to agree. The rethrow choice is held as the text 'true' or 'false',
 * not as a boolean.
 */
export const facts: StepFacts = {
  contract: {
    type: 'ERROR_HANDLER',
    title: 'Try / Catch Error Handler',
    category: 'control',
    description: 'Runs try steps and catches errors in the on-error lane.',
    inputs: { errorKey: 'workflowError' },
    requiredInputs: [],
    outputs: [
      { key: 'workflowError', type: 'object', description: 'Caught error message and code' },
    ],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  hasLanes: true,
  resultKeys: keyed((step) => step.inputs.errorKey, 'workflowError'),
  validate: rules('Try / On Error', option('rethrow', 'true', 'false')),
  editor: {
    group: 'flow',
    label: 'Try / On Error',
    description: 'Tries some steps, and runs others when one of them fails.',
    icon: 'warning',
    alsoFoundAs: 'catch, fail, failure, retry, exception, fallback',
    inputs: [
      {
        key: 'errorKey',
        label: 'Result key of the error',
        kind: 'identifier',
        placeholder: 'workflowError',
      },
      yesNoField('rethrow', 'After the steps for an error', [
        'false',
        'Fail the run all the same',
        'Go on',
      ]),
    ],
  },
};
