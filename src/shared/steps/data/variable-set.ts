/*
 * States the contract, check and form of the VARIABLE_SET step, which stores one value under a
 * name that the user picks. Unlike the steps with an `outputKey`, it takes its result name from
 * the `key` input, so the check of that input guards the name under which later steps look for the
 * value.
 */
import { fault, rules } from '#shared/steps/input-rules';
import { keyed } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { stringInput } from '#shared/workflow/step-inputs';

/**
 * `myVar` in the contract is a sample name; the real one is read from each step through
 * `resultKeys`.
 */
export const facts: StepFacts = {
  contract: {
    type: 'VARIABLE_SET',
    title: 'Variable Set',
    category: 'data',
    description: 'Sets a single named result variable in the context.',
    inputs: { key: 'myVar', value: '{{ input.message }}' },
    requiredInputs: ['key'],
    outputs: [{ key: 'myVar', type: 'any', description: 'Assigned variable value' }],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  safeToTry: true,
  draftName: 'Set Variable',
  spellings: ['SETVARIABLE', 'VARIABLESET'],
  resultKeys: keyed((step) => step.inputs.key, 'variable'),
  validate: rules(
    'Set Variable',
    fault((step) => {
      const key = stringInput(step, 'key');
      if (!key) return 'requires a variable name (the "key" field).';
      // Refuses whitespace anywhere, but `results.` only at the start. So `my var` and
      // `results.total` fail, while `resultsTotal` passes, because the dot has to follow directly.
      return /\s|^results\./.test(key)
        ? `key "${key}" must be a plain identifier with no spaces or "results." prefix.`
        : undefined;
    }),
  ),
  defaultInputs: { key: 'variable', value: '{{ input.message }}' },
  forModels: {
    does: 'set one named result variable',
    inputs: { key: 'status', value: 'ready' },
  },
  editor: {
    group: 'data',
    description: 'Keeps a value under a name, for later steps.',
    icon: 'bookmark',
    alsoFoundAs: 'remember, store, save a value, constant',
    inputs: [
      {
        key: 'key',
        label: 'Name',
        kind: 'identifier',
        required: true,
        placeholder: 'customerName',
      },
      {
        key: 'value',
        label: 'Value',
        kind: 'textarea',
        placeholder: '{{ input.params.customer }}',
      },
    ],
    startInputs: { value: '' },
  },
};
