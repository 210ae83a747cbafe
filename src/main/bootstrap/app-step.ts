import type { StepType } from '#shared/step-types';
import type { WorkflowStep } from '#shared/workflow/definition';

import { step } from '../workflows/workflow-builder';

/** A step of a built-in app, named after its place. It runs once, for at most ten minutes. */
export const appStep = (
  order: number,
  name: string,
  type: StepType,
  overrides: Partial<WorkflowStep> = {},
): WorkflowStep =>
  step(
    `step-${order}`,
    order,
    name,
    type,
    {},
    { retryCount: 0, timeoutSeconds: 600, ...overrides },
  );
