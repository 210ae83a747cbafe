import type { StepInputs } from '../../step-kit/step-inputs';

/** The data that a step works on: by default, what an extraction before it has found. */
export function givenData(inputs: StepInputs): unknown {
  const name = ['source', 'data'].find((input) => inputs.written(input));
  return name ? inputs.value(name) : inputs.withRenderedTexts('{{ results.extractedData }}');
}
