/*
 * Ends a run that reaches this retired step with an error that rules out retries and names the
 * replacements.
 */
import { NonRetryableError } from '#shared/errors';

import type { StepHandler } from '../../step-kit/step-handler';

export const handler: StepHandler = {
  type: 'DESKTOP_ACTION',
  async execute() {
    throw new NonRetryableError(
      'Desktop Action was retired because it could not provide reliable machine control. Replace this step with a Connector, HTTP, MCP, or Email Send step.',
    );
  },
  summary: () => ({ status: 'retired — delete this step' }),
};
