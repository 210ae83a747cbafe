/*
 * Stores one value under a result key that the step's own inputs name. The key is rendered and
 * cleaned first, and an empty one ends the step before anything is written.
 */
import { NonRetryableError } from '#shared/errors';
import { REDACTED, SENSITIVE_NAME } from '#shared/redaction/known-secrets';
import { plainText } from '#shared/workflow/json-value';
import { cleanResultKey } from '#shared/workflow/result-key';

import type { StepHandler } from '../../step-kit/step-handler';
import { filledValue, StepInputs } from '../../step-kit/step-inputs';

export const handler: StepHandler = {
  type: 'VARIABLE_SET',
  async execute(step, context) {
    const inputs = new StepInputs(step.inputs, context);
    const key = cleanResultKey(inputs.text('key'));
    if (!key) {
      throw new NonRetryableError(
        'Variable Set requires a non-empty "key" — the configured key rendered to an empty string.',
      );
    }
    // Takes the text both after and before rendering, with a callback that renders further
    // templates from the same inputs.
    const value = filledValue(
      inputs.rendered('value'),
      plainText(step.inputs.value),
      (template, place) => inputs.render(template, place),
    );
    context.bag.results[key] = value;
    // Only the log line is masked, going by the key's name. The bag holds the value itself for
    // later steps.
    const shown = SENSITIVE_NAME.test(key) ? REDACTED : JSON.stringify(value);
    context.log.info(`Set results.${key} = ${shown}`);
  },
  summary: (settings) => ({
    key: plainText(settings.stored('key', '(none)')),
    value: settings.shown('value'),
  }),
};
