import { IPC_EVENTS } from '#shared/channels';
import type { Task } from '#shared/records/task';

import { eventBus } from '../core/event-bus';
import { taskRepo, type TaskPatch } from '../database/repos/task-repo';
import { freezeWorkflow } from './workflow-to-run';

/** What the user may change of a submitted task. */
export type SubmissionPatch = Pick<
  TaskPatch,
  | 'name'
  | 'description'
  | 'workflowId'
  | 'repositoryUrl'
  | 'prompt'
  | 'input'
  | 'providerId'
  | 'model'
>;

/** Every change takes over the workflow as it is now. A run that goes on is left alone. */
export function updateTask(id: string, patch: SubmissionPatch): Task | null {
  const task = taskRepo.get(id);
  if (!task) return null;
  const workflowId = required(patch.workflowId, 'Workflow is required.') ?? task.workflowId;
  const updated = taskRepo.update(id, {
    name: required(patch.name, 'Task name is required.'),
    description: trimmedOrNull(patch.description),
    repositoryUrl: trimmedOrNull(patch.repositoryUrl),
    prompt: trimmedOrNull(patch.prompt),
    providerId: trimmedOrNull(patch.providerId),
    model: trimmedOrNull(patch.model),
    input: patch.input,
    ...freezeWorkflow(workflowId),
  });
  if (updated) eventBus.publish(IPC_EVENTS.taskUpdated, updated);
  return updated;
}

function required(value: string | undefined, refusal: string): string | undefined {
  const text = value?.trim();
  if (text === '') throw new Error(refusal);
  return text;
}

/** An empty text clears the field; undefined leaves it as it is. */
export function trimmedOrNull(value: string | null | undefined): string | null | undefined {
  return value === undefined ? undefined : value?.trim() || null;
}
