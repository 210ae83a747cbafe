import { ONLY_FAILURES, wf } from '../../workflows/workflow-builder';
import { appStep } from '../app-step';

/**
 * One template that does all of the work. What is wrong with a document stands in the result, so such
 * a run succeeds as well.
 */
export const documentWorkflow = (
  id: string,
  name: string,
  description: string,
  stepName: string,
  inputs: { template: string; outputKey: string; outputPath: string },
) =>
  wf(
    id,
    name,
    description,
    [
      appStep(1, stepName, 'TEMPLATE_RENDER', {
        timeoutSeconds: 60,
        inputs: { ...inputs, format: 'text' },
      }),
    ],
    {
      maxRetries: 0,
      timeoutMinutes: 5,
      notifications: ONLY_FAILURES,
    },
  );
