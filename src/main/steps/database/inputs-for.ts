import type { StepInputs } from '../../step-kit/step-inputs';

/**
 * The inputs from which a part of a database request is read: where it chooses or replaces rows, a
 * value that is missing ends the step.
 */
export function inputsFor(
  part: string,
  inputs: StepInputs,
  operation: string | undefined,
  sql = '',
): StepInputs {
  const verb = /^\s*(?:update|delete)\b/i.exec(sql)?.[0].trim().toLowerCase() ?? operation;
  if (verb === 'delete' || (verb === 'update' && part === 'filters')) return inputs.complete;
  return verb === 'update' ? inputs.known : inputs;
}
