/*
 * Turns a task and its steps into the short phase text and the percentage of a run.
 */
import type { Task, TaskStepRecord } from '#shared/records/task';

import { statusText } from '../../../kit/badge/status-text';
import { isSettled } from '../../../services/task-list';

const ENDED_STEPS: readonly TaskStepRecord['status'][] = [
  'SUCCEEDED',
  'FAILED',
  'SKIPPED',
  'CANCELLED',
];

/** What a run does now, in a few words. */
export function currentPhase(
  task: Task | null | undefined,
  steps: readonly TaskStepRecord[],
  waitsForApproval: boolean,
): string {
  // The order is the priority: an approval hides a running step, and a running step hides the
  // task's own error or status.
  if (waitsForApproval) return 'Waiting for your approval';
  const running = steps.find(({ status }) => status === 'RUNNING');
  if (running) return running.stepName;
  if (!task) return 'Preparing workflow';
  return task.errorMessage && !isSettled(task) ? task.errorMessage : statusText(task.status);
}

/** In percent. */
export function runProgress(steps: readonly TaskStepRecord[]): number {
  // Failed, skipped and cancelled steps count as well, so 100 does not mean success. One ended
  // step of three gives 33, and no steps give 0 instead of NaN.
  const ended = steps.filter(({ status }) => ENDED_STEPS.includes(status));
  return steps.length > 0 ? Math.round((ended.length / steps.length) * 100) : 0;
}
