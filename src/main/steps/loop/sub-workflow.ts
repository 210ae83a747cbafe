/*
 * Hands the step over to `context.executeSubWorkflow`, which runs the other workflow, and refuses
 * to run where the context does not offer that. This step writes no result of its own here.
 */
import { ENGINE_DEFAULTS } from '#shared/engine-defaults';
import { stringInput } from '#shared/workflow/step-inputs';

import { semanticVersion } from '../../records/read-workflow';
import type { StepHandler } from '../../step-kit/step-handler';

export const handler: StepHandler = {
  type: 'SUB_WORKFLOW',
  async execute(step, context) {
    if (!context.executeSubWorkflow) {
      throw new Error('Sub-workflows are available only during a persisted workflow task run.');
    }
    await context.executeSubWorkflow(step);
  },
  summary: (settings) => ({
    workflowId: settings.stored('workflowId'),
    pinnedVersion: settings.stored('workflowVersion'),
    inputMapping: settings.isSet('inputMapping') ? 'configured' : 'none',
    outputMapping: settings.isSet('outputMapping') ? 'configured' : 'aggregate only',
    outputKey: settings.key('outputKey', 'subWorkflow'),
  }),
  /** The limit of a call is that of the workflow itself. */
  neededSeconds(step) {
    // Looks up the called workflow in the version the step names. If none is found, or its limit
    // is 0, the default applies. A limit of 10 minutes gives 600 seconds.
    const called = semanticVersion(
      stringInput(step, 'workflowId'),
      stringInput(step, 'workflowVersion'),
    );
    return (called?.timeoutMinutes || ENGINE_DEFAULTS.workflowTimeoutMinutes) * 60;
  },
};
