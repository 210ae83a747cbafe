/*
 * Stores sample tasks and reads back how they went. A task made here exists only in the database
 * until the caller queues or runs it; its progress is then followed over the event bus and in its
 * step records.
 */
import { IPC_EVENTS } from '#shared/channels';
import type { Task, TaskStepRecord } from '#shared/records/task';
import type { TaskStatus } from '#shared/task-status';
import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { sampleWorkflow } from '#shared/workflow/samples';

import { eventBus } from '../core/event-bus';
import { Id } from '../core/ids';
import { type NewTask, taskRepo } from '../database/repos/task-repo';
import { taskStepRepo } from '../database/repos/task-step-repo';

/**
 * Failure counts as an end too, so a wait without statuses also returns for a run that went wrong.
 */
const ENDED: readonly TaskStatus[] = ['COMPLETED', 'FAILED', 'CANCELLED', 'BLOCKED'];

/** Stores a task that has not run yet. */
export function sampleTask(
  steps: readonly WorkflowStep[],
  workflow: Partial<WorkflowDefinition> = {},
  task: Partial<NewTask> = {},
): string {
  // Notifications are off unless the caller's `workflow` turns them on, as later spreads win.
  const snapshot = sampleWorkflow(steps, {
    notifications: { onStart: false, onSuccess: false, onFailure: false, channels: [] },
    ...workflow,
  });
  // Fields in `task` win over these defaults, so `{ status: 'PAUSED' }` stores a task as an
  // earlier process might have left it.
  const { id } = taskRepo.create({
    id: Id.task(),
    name: 'Sample task',
    workflowId: snapshot.id,
    status: 'CREATED',
    workflowSnapshot: JSON.stringify(snapshot),
    ...task,
  });
  return id;
}

/** Resolves with the task once it has one of the statuses, by default any end status. */
export function taskReaches(id: string, ...statuses: TaskStatus[]): Promise<Task> {
  const wanted = statuses.length > 0 ? statuses : ENDED;
  return new Promise((resolve) => {
    // A status reached earlier sends no new event, so the stored task is checked first. Nothing
    // can change between this check and the subscription, as both run without a pause. If no
    // wanted status comes, the promise stays pending.
    const stored = taskRepo.get(id);
    if (stored && wanted.includes(stored.status)) return resolve(stored);
    const stop = eventBus.on(IPC_EVENTS.taskUpdated, ({ payload }) => {
      if (payload.id !== id || !wanted.includes(payload.status)) return;
      stop();
      resolve(payload);
    });
  });
}

/** The steps of the latest attempt, each as "name STATUS". */
export function stepOutcomes(taskId: string): string[] {
  return latestSteps(taskId).map(({ stepName, status }) => `${stepName} ${status}`);
}

export function latestSteps(taskId: string): TaskStepRecord[] {
  // Records of earlier attempts are left out.
  const attempt = taskStepRepo.latestAttempt(taskId);
  return taskStepRepo.listByTask(taskId).filter((step) => step.attempt === attempt);
}
