import { WorkflowCancelledError } from '#shared/workflow/errors';
import type { StepHandler } from '#shared/workflow/step-context';

import { cancellableSleep } from '../../step-kit/cancellable-sleep';
import { StepInputs } from '../../step-kit/step-inputs';
import { delaySeconds } from '../../step-kit/delay-seconds';

export const handler: StepHandler = {
  type: 'DELAY',
  async execute(step, context) {
    const { log, signal } = context;
    const inputs = new StepInputs(step.inputs, context);
    const seconds = delaySeconds(inputs);
    log.info(inputs.text('message') || `Pausing workflow for ${seconds}s…`);
    if (await cancellableSleep(seconds * 1000, signal)) {
      if (context.isCancelled()) throw new WorkflowCancelledError();
      throw new Error('Delay interrupted by workflow abort');
    }
    log.info('Delay complete.');
  },
};
