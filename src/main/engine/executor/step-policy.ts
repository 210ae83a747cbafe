/*
 * Asks the governance policy about steps whose type is marked destructive and lets the others pass
 * unasked; a refusal is thrown, so a normal return means that the step may begin.
 */
import { STEPS } from '#shared/steps/steps';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { RunTask } from '#shared/workflow/step-context';

import { policyService } from '../../policy/policy-service';

/** Fails when the governance policy forbids the step. */
export function assertStepAllowed(step: WorkflowStep, task: RunTask): void {
  const { name: stepName, type: stepType } = step;
  if (!STEPS[stepType].destructive) return;
  policyService.assert({
    action: 'workflow.step.destructive',
    context: { stepType, stepName, taskId: task.id, workflowId: task.workflowId },
  });
}
