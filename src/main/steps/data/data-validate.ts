/*
 * Looks up each required field in the step's data and stores the verdict, the messages and the
 * data under the step's output key, with the verdict alone under that key plus "Valid". Both are
 * written before the step can fail, so they stay in the bag even when it throws. Missing fields
 * end the step with an error unless failOnInvalid is off.
 */
import { lookupPath } from '#shared/expressions/lookup-path';
import { NonRetryableError } from '#shared/errors';

import { stepOutputKey } from '../../step-kit/result-keys';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { givenData } from './given-data';

/** Checks that data has all fields that later steps need. */
export const handler: StepHandler = {
  type: 'DATA_VALIDATE',
  async execute(step, context) {
    const { bag, log } = context;
    const inputs = new StepInputs(step.inputs, context);
    const data = givenData(inputs);
    // Undefined, null and an empty text count as missing. A 0, a false or an empty list is a value
    // and passes.
    const errors = inputs
      .list('requiredFields')
      .filter((field) => (lookupPath(data, field) ?? '') === '')
      .map((field) => `Missing required field: ${field}`);
    const valid = errors.length === 0;
    const key = stepOutputKey(step, 'validation');
    bag.results[key] = { valid, errors, data };
    bag.results[`${key}Valid`] = valid;
    if (valid) return log.info('Data validation passed.');
    log.warn(`Data validation failed with ${errors.length} issue(s).`);
    if (inputs.isOff('failOnInvalid')) return;
    throw new NonRetryableError(`Data validation failed: ${errors.join('; ')}`);
  },
  summary: (settings) => ({
    source: settings.shown(['source', 'data'], 'results.extractedData'),
    requiredFields: settings.shown('requiredFields', 'none'),
    failOnInvalid: settings.stored('failOnInvalid', 'true'),
    outputKey: settings.key('outputKey', 'validation'),
  }),
};
