import { NonRetryableError } from '#shared/errors';
import type { StepHandler } from '#shared/workflow/step-context';

export const handler: StepHandler = {
  type: 'DESKTOP_ACTION',
  async execute() {
    throw new NonRetryableError(
      'Desktop Action was retired because it could not provide reliable machine control. Replace this step with a Connector, HTTP, MCP, or Email Send step.',
    );
  },
};
