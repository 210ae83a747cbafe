import type { Task } from '#shared/records/task';
import { WorkflowBlockedError } from '#shared/workflow/errors';

import { createLogger } from '../../core/logger';
import { type StepOutline, taskStepRepo } from '../../database/repos/task-step-repo';
import { type ExecutionCheckpoint, parseExecutionState } from './execution-checkpoint';

const log = createLogger('engine');

/** Where a run begins. */
export interface ResumePlan {
  /** The number of this run among all runs of the task, from 1. */
  readonly attempt: number;
  /** What an earlier attempt left, or null for a run from the beginning. */
  readonly earlier: {
    readonly checkpoint: ExecutionCheckpoint;
    readonly firstAttempt: number;
    readonly steps: readonly StepOutline[];
    /** Whether nobody heard how that attempt ended, so that nobody asked for another one. */
    readonly brokeOff: boolean;
  } | null;
}

/**
 * A run goes on from an earlier one when that left its data and a step that is done, or that has sent
 * something. Data that does not fit the records blocks the run: what was done already cannot be told
 * any more.
 */
export function planResume({
  id: taskId,
  executionState,
  startedAt,
  completedAt,
}: Task): ResumePlan {
  const attempt = taskStepRepo.latestAttempt(taskId) + 1;
  if (!executionState) return { attempt, earlier: null };
  const checkpoint = parseExecutionState(executionState);
  if (!checkpoint || (checkpoint.resumeAttempt ?? 0) >= attempt) {
    throw new WorkflowBlockedError(
      'The saved execution checkpoint is invalid or inconsistent. Review completed actions before choosing Restart with original workflow.',
    );
  }
  const { resumeAttempt = attempt - 1, firstAttempt = resumeAttempt } = checkpoint;
  const steps = latestOutlines(taskId, firstAttempt, resumeAttempt);
  const completedSteps = steps.filter(({ status }) => status === 'SUCCEEDED').length;
  const hasSent = steps.some(({ status, runsOnce }) => status === 'FAILED' && runsOnce);
  if (completedSteps === 0 && !hasSent) return { attempt, earlier: null };
  log.info('Resuming task from the last failed step', { taskId, completedSteps });
  const brokeOff = startedAt !== null && (completedAt ?? '') < startedAt;
  return { attempt, earlier: { checkpoint, firstAttempt, steps, brokeOff } };
}

/**
 * The steps of the last attempt, and those that it did not come back to as an earlier one has left
 * them.
 */
function latestOutlines(taskId: string, first: number, last: number): StepOutline[] {
  const steps = taskStepRepo.outlines(taskId, last).filter(isReached);
  const known = new Set(steps.map(({ workflowStepId }) => workflowStepId));
  for (let attempt = last - 1; attempt >= first; attempt--) {
    const earlier = taskStepRepo
      .outlines(taskId, attempt)
      .filter((step) => isReached(step) && step.workflowStepId && !known.has(step.workflowStepId));
    for (const step of earlier) {
      known.add(step.workflowStepId);
      steps.push(step);
    }
  }
  return steps;
}

const isReached = ({ status }: StepOutline): boolean => status !== 'PENDING';
