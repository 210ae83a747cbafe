import type { StepType } from '#shared/step-types';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { RunTask } from '#shared/workflow/step-context';

import { policyService } from '../../policy/policy-service';

/** Steps that change something outside the run. */
const DESTRUCTIVE_STEP_TYPES: ReadonlySet<StepType> = new Set([
  'AGENTIC_CODING',
  'TASK_EXECUTION',
  'BUG_FIXING',
  'KNOWLEDGE_CLEANUP',
  'GIT_PUSH',
  'GIT_PULL',
  'GIT_BRANCH',
  'GIT_PULL_REQUEST',
  'GITHUB_PAGES_DEPLOY',
  'EMAIL_SEND',
  'CHANNEL_REPLY',
  'MCP_TOOL',
  'DATABASE_INSERT',
  'DATABASE_UPDATE',
  'DATABASE_DELETE',
  'DATABASE_SQL',
]);

/** Fails when the governance policy forbids the step. */
export function assertStepAllowed(step: WorkflowStep, task: RunTask): void {
  const { name: stepName, type: stepType } = step;
  if (!DESTRUCTIVE_STEP_TYPES.has(stepType)) return;
  policyService.assert({
    action: 'workflow.step.destructive',
    context: { stepType, stepName, taskId: task.id, workflowId: task.workflowId },
  });
}
