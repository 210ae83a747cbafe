/*
 * Pauses a workflow for a number of seconds and fails if the pause is broken off. The sleep and
 * the time that the step says it needs come from the same bounded duration, so they can't drift
 * apart.
 */
import { WorkflowCancelledError } from '#shared/workflow/errors';
import { plainText } from '#shared/workflow/json-value';

import { cancellableSleep } from '../../core/cancellable-sleep';
import { type StepHandler, WAIT_MARGIN_SECONDS } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';

const DEFAULT_SECONDS = 5;
const MAX_SECONDS = 3600;

export const handler: StepHandler = {
  type: 'DELAY',
  async execute(step, context) {
    const { log, signal } = context;
    const inputs = new StepInputs(step.inputs, context);
    const seconds = delaySeconds(inputs);
    log.info(inputs.text('message') || `Pausing workflow for ${seconds}s…`);
    // A true result means that the sleep was cut short; only a cancelled run gets the cancellation
    // error.
    if (await cancellableSleep(seconds * 1000, signal)) {
      if (context.isCancelled()) throw new WorkflowCancelledError();
      throw new Error('Delay interrupted by workflow abort');
    }
    log.info('Delay complete.');
  },
  summary: (settings) => ({
    duration: `${plainText(settings.stored('duration', 5))}s`,
    message: settings.filled('message', 'pause'),
  }),
  neededSeconds: (step, context) =>
    delaySeconds(new StepInputs(step.inputs, context)) + WAIT_MARGIN_SECONDS,
};

/** How long a delay step waits. */
function delaySeconds(inputs: StepInputs): number {
  // Missing, zero and negative values give 5 seconds, 7200 is cut to 3600, and 0.5 stays.
  const duration = inputs.number('duration') ?? 0;
  return duration > 0 ? Math.min(duration, MAX_SECONDS) : DEFAULT_SECONDS;
}
