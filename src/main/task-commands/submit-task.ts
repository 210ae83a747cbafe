import { IPC_EVENTS } from '#shared/channels';
import type { Attachment } from '#shared/records/attachment';
import type { Task } from '#shared/records/task';
import type { TaskSource } from '#shared/task-source';

import { recordAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { Id } from '../core/ids';
import { withTransaction } from '../database/client';
import { taskAttachmentRepo } from '../database/repos/task-attachment-repo';
import { taskRepo } from '../database/repos/task-repo';
import { taskQueue } from '../engine/task-queue';
import { workflowService } from '../workflows/workflow-service';
import { validateAttachments } from '../tasks/attachments/attachment-limits';
import { rememberFolder } from '../tasks/folder-service';
import { assertNotLive } from '../engine/live-task';
import { freezeRunnableWorkflow } from './workflow-to-run';

/** What somebody wants done. */
export interface TaskSubmission {
  readonly name: string;
  readonly description?: string;
  /** Without one the default workflow runs. */
  readonly workflowId?: string;
  readonly repositoryUrl?: string;
  readonly prompt?: string;
  readonly providerId?: string;
  readonly model?: string;
  readonly attachments?: readonly Attachment[];
  /** The parameters of the run. */
  readonly input?: Readonly<Record<string, unknown>>;
  /** The user's own folder to work in. */
  readonly workspaceRoot?: string;
}

/** What a task forgets when it runs anew. */
export const NOT_RUN_YET = {
  status: 'CREATED',
  errorMessage: null,
  reply: null,
  startedAt: null,
  completedAt: null,
} as const;

/** Stores a task and puts it on the queue. The answer is the task as it was before it queued. */
export function createTask(submission: TaskSubmission, source: TaskSource = 'user'): Task {
  const { attachments = [], workspaceRoot, workflowId, ...fields } = submission;
  validateAttachments(attachments);
  const workflow = freezeRunnableWorkflow(workflowId?.trim() || workflowService.ensureDefault().id);
  const task = withTransaction(() => {
    const created = taskRepo.create({
      ...fields,
      ...workflow,
      id: Id.task(),
      status: 'CREATED',
      workspaceRoot,
      source,
    });
    rememberFolder(workspaceRoot);
    for (const attachment of attachments) taskAttachmentRepo.create(created.id, attachment);
    return created;
  });
  const { id, name } = task;
  recordAudit({ action: 'Task Created', source, newValue: { id, name } });
  eventBus.publish(IPC_EVENTS.taskUpdated, task);
  taskQueue.enqueue(id);
  return task;
}

/** Runs a task anew with another submission, in the folder that it has. */
export function rerunTask(
  id: string,
  submission: TaskSubmission,
  source: TaskSource = 'user',
): Task | null {
  const task = taskRepo.get(id);
  if (!task) return null;
  assertNotLive(task);
  const { name, description, repositoryUrl, prompt, input, providerId, model } = submission;
  const { attachments = [] } = submission;
  validateAttachments(attachments);
  const workflow = freezeRunnableWorkflow(submission.workflowId?.trim() || task.workflowId);
  const updated = withTransaction(() => {
    taskAttachmentRepo.replaceForTask(id, attachments);
    return taskRepo.update(id, {
      ...NOT_RUN_YET,
      ...workflow,
      name,
      description: description ?? null,
      repositoryUrl: repositoryUrl ?? null,
      prompt: prompt ?? null,
      input: input ?? null,
      providerId: providerId ?? null,
      model: model ?? null,
      executionState: null,
    });
  });
  recordAudit({ action: 'Task Re-Submitted', source, newValue: { id, name: updated?.name } });
  return publishAndQueue(updated);
}

/** Tells everybody about a task that is ready to run again, and puts it on the queue. */
export function publishAndQueue(task: Task | null): Task | null {
  if (!task) return null;
  eventBus.publish(IPC_EVENTS.taskUpdated, task);
  taskQueue.enqueue(task.id);
  return taskRepo.get(task.id);
}
