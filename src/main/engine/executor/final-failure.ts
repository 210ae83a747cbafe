import { NonRetryableError } from '#shared/errors';
import type { StepType } from '#shared/step-types';
import { STEP_INPUT_VALIDATORS } from '#shared/steps/step-tables';
import type { WorkflowStep } from '#shared/workflow/definition';

import { PolicyDeniedError } from '../../policy/policy-service';
import { NoAnswerError } from '../../providers/gateway/attempt-failure';

/**
 * Steps that run other steps. Each of those has had its own attempts, and what they have sent is
 * sent: another attempt would send it again.
 */
export const RUNS_OTHER_STEPS: ReadonlySet<StepType> = new Set(['LOOP_STEPS', 'SUB_WORKFLOW']);

/** Whether another attempt of the step could only fail in the same way. */
export const isFinalFailure = (error: unknown, step: WorkflowStep): boolean =>
  RUNS_OTHER_STEPS.has(step.type) || isFinalError(error) || hasBadSettings(step);

function isFinalError(error: unknown): boolean {
  if (error instanceof NonRetryableError || error instanceof PolicyDeniedError) return true;
  if (error instanceof NoAnswerError && error.isFinal) return true;
  return error instanceof Error && error.cause !== undefined && isFinalError(error.cause);
}

const hasBadSettings = (step: WorkflowStep): boolean =>
  (STEP_INPUT_VALIDATORS[step.type]?.(step) ?? []).length > 0;
