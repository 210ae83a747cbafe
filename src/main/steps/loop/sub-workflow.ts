import type { StepHandler } from '#shared/workflow/step-context';

export const handler: StepHandler = {
  type: 'SUB_WORKFLOW',
  async execute(step, context) {
    if (!context.executeSubWorkflow) {
      throw new Error('Sub-workflows are available only during a persisted workflow task run.');
    }
    await context.executeSubWorkflow(step);
  },
};
