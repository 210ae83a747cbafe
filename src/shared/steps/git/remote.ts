import { fault } from '#shared/steps/input-rules';
import { plainText } from '#shared/workflow/json-value';
import { stringInput } from '#shared/workflow/step-inputs';

/** The name of a remote goes to git as it is written. */
export const remote = fault((step) =>
  /[\s;&|<>]/.test(stringInput(step, 'remote'))
    ? `has an invalid remote "${plainText(step.inputs.remote)}".`
    : undefined,
);
