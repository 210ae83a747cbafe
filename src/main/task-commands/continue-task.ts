import { type Attachment, ATTACHMENT_LIMITS } from '#shared/records/attachment';
import type { Task } from '#shared/records/task';
import type { TaskSource } from '#shared/task-source';
import { isRecord } from '#shared/workflow/json-value';

import { recordAudit } from '../audit/audit';
import { withTransaction } from '../database/client';
import { taskAttachmentRepo } from '../database/repos/task-attachment-repo';
import { taskRepo } from '../database/repos/task-repo';
import { bytesOf, validateAttachments } from '../tasks/attachments/attachment-limits';
import { assertNotLive, assertRunsWorkflows } from '../engine/live-task';
import { NOT_RUN_YET, publishAndQueue } from './submit-task';
import { trimmedOrNull } from './update-task';
import { freezeRunnableWorkflow } from './workflow-to-run';

/** The next instruction for a task. What is left out stays as it is, what is null is cleared. */
export interface Continuation {
  readonly prompt: string;
  readonly name?: string;
  readonly workflowId?: string;
  readonly repositoryUrl?: string | null;
  readonly providerId?: string | null;
  readonly model?: string | null;
  /** They join the files that the task has, in the place of those with the same names. */
  readonly attachments?: readonly Attachment[];
  readonly input?: Readonly<Record<string, unknown>>;
}

/** What a continued run finds in its input under `_orvane`. */
interface ContinuationMetadata {
  readonly continuation: true;
  readonly workspaceMode: 'reuse-or-clone';
  readonly runNumber: number;
  readonly continuedAt: string;
}

/** Runs the task again in the same workspace. */
export function continueTask(
  id: string,
  next: Continuation,
  source: TaskSource = 'user',
): Task | null {
  const task = taskRepo.get(id);
  if (!task) return null;
  assertRunsWorkflows(task, 'continue');
  assertNotLive(task);
  validateAttachments(next.attachments);
  const instruction = next.prompt.trim();
  if (!instruction) throw new Error('Enter the next instruction for this workspace.');
  const workflow = freezeRunnableWorkflow(next.workflowId?.trim() || task.workflowId);
  const updated = withTransaction(() => {
    const added = next.attachments ?? [];
    taskAttachmentRepo.replaceForTask(id, withEarlier(added, taskAttachmentRepo.listByTask(id)));
    return taskRepo.update(id, {
      ...NOT_RUN_YET,
      ...workflow,
      name: next.name?.trim() || task.name,
      description: instruction,
      prompt: instruction,
      repositoryUrl: trimmedOrNull(next.repositoryUrl),
      providerId: trimmedOrNull(next.providerId),
      model: trimmedOrNull(next.model),
      input: nextInput(task, next.input),
      retryCount: task.retryCount + 1,
      executionState: null,
    });
  });
  const run = task.retryCount + 2;
  recordAudit({
    action: 'Task Continued',
    source,
    newValue: { id, name: updated?.name, run },
  });
  return publishAndQueue(updated);
}

/** The new files, and behind them as many of the earlier ones, the newest first, as a task can take. */
function withEarlier(
  added: readonly Attachment[],
  earlier: readonly Attachment[],
): readonly Attachment[] {
  const files = [...added];
  let room = ATTACHMENT_LIMITS.together - added.reduce((sum, file) => sum + bytesOf(file), 0);
  for (const file of earlier) {
    if (added.some(({ name }) => name === file.name)) continue;
    room -= bytesOf(file);
    if (room < 0) break;
    files.push(file);
  }
  return files;
}

function nextInput({ input, retryCount }: Task, added: Continuation['input']) {
  const merged: Record<string, unknown> = { ...input, ...added };
  const metadata: ContinuationMetadata = {
    continuation: true,
    workspaceMode: 'reuse-or-clone',
    runNumber: retryCount + 2,
    continuedAt: new Date().toISOString(),
  };
  const earlier = isRecord(merged._orvane) ? merged._orvane : {};
  return { ...merged, _orvane: { ...earlier, ...metadata } };
}
