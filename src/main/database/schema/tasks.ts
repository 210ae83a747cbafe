import type { AttachmentKind } from '#shared/records/attachment';
import type { StepType } from '#shared/step-types';
import type { TaskSource } from '#shared/task-source';
import type { StepStatus, TaskStatus } from '#shared/task-status';

import { flag, integer, storedTable, text } from '../table';

/** One row per run of a workflow. */
export const tasks = storedTable('tasks', 'tasks', {
  id: text('PRIMARY KEY'),
  name: text('NOT NULL'),
  description: text(),
  /** Tasks that only hold a folder open for the workspace window say "standalone-project". */
  workflowId: text('NOT NULL'),
  status: text('NOT NULL').of<TaskStatus>(),
  /** How often the task was continued or retried. */
  retryCount: integer('NOT NULL DEFAULT 0'),
  repositoryUrl: text(),
  prompt: text(),
  inputJson: text(),
  providerId: text(),
  model: text(),
  createdAt: text('NOT NULL'),
  updatedAt: text('NOT NULL'),
  startedAt: text(),
  completedAt: text(),
  errorMessage: text(),
  /** Checkpoint from which a failed or blocked run resumes. */
  executionState: text(),
  workspaceRoot: text(),
  reply: text(),
  source: text("DEFAULT 'user'").of<TaskSource>(),
  /** The workflow as it was when the run began. */
  workflowSnapshot: text(),
  projectId: text(),
  projectOrder: integer(),
  /** Whether the user has paused it, which a restart does not end. */
  isHeld: flag('NOT NULL DEFAULT 0'),
}).withIndexes({
  idx_tasks_project: '(project_id)',
  idx_tasks_status: '(status)',
  idx_tasks_created_at: '(created_at DESC)',
  idx_tasks_status_created_at: '(status, created_at DESC)',
  idx_tasks_workflow: '(workflow_id)',
  idx_tasks_source: '(source, created_at DESC)',
});

/** One row per step and attempt. */
export const taskSteps = storedTable('task_steps', 'tasks', {
  id: text('PRIMARY KEY'),
  taskId: text('NOT NULL REFERENCES tasks(id)'),
  stepName: text('NOT NULL'),
  stepType: text('NOT NULL').of<StepType>(),
  status: text('NOT NULL').of<StepStatus>(),
  stepOrder: integer('NOT NULL DEFAULT 0'),
  attempt: integer('NOT NULL DEFAULT 1'),
  startedAt: text(),
  completedAt: text(),
  logs: text(),
  stepInputs: text(),
  stepOutputs: text(),
  stateSnapshot: text(),
  /** Whether it has begun something that must not happen twice, such as an order. */
  runsOnce: flag('NOT NULL DEFAULT 0'),
  /** The id of its step, which in each round of a loop and in each call is another one. */
  workflowStepId: text(),
}).withIndexes({
  idx_task_steps_task_order: '(task_id, step_order)',
  idx_task_steps_task: '(task_id)',
});

/**
 * How far a run has come: its data under an empty place, and that of each round of its loops. Apart
 * from the task, whose record is long and would be written anew after every step.
 */
export const taskCheckpoints = storedTable('task_checkpoints', 'tasks', {
  /** The task and the place in its run. */
  id: text('PRIMARY KEY'),
  taskId: text('NOT NULL REFERENCES tasks(id) ON DELETE CASCADE'),
  state: text('NOT NULL'),
}).withIndexes({ idx_task_checkpoints_task: '(task_id)' });

export const taskAttachments = storedTable('task_attachments', 'tasks', {
  id: text('PRIMARY KEY'),
  taskId: text('NOT NULL REFERENCES tasks(id)'),
  name: text('NOT NULL'),
  mimeType: text('NOT NULL'),
  size: integer('NOT NULL'),
  kind: text('NOT NULL').of<AttachmentKind>(),
  dataBase64: text(),
  textContent: text(),
  width: integer(),
  height: integer(),
  createdAt: text('NOT NULL'),
}).withIndexes({
  idx_task_attachments_task: '(task_id)',
});

export const fileChanges = storedTable('file_changes', 'tasks', {
  id: text('PRIMARY KEY'),
  /** The task, or the project's spec, that changed the file. */
  taskId: text('NOT NULL'),
  file: text('NOT NULL'),
  /** Empty when the file did not exist. */
  beforeHash: text('NOT NULL'),
  /** Empty when the file is gone. */
  afterHash: text('NOT NULL'),
  timestamp: text('NOT NULL'),
}).withIndexes({
  idx_file_changes_task: '(task_id)',
});

export const repairHistory = storedTable('repair_history', 'tasks', {
  id: text('PRIMARY KEY'),
  taskId: text('NOT NULL'),
  attempt: integer('NOT NULL'),
  errorType: text('NOT NULL'),
  errorSummary: text('NOT NULL'),
  fixApplied: text('NOT NULL'),
  timestamp: text('NOT NULL'),
}).withIndexes({
  idx_repair_history_task: '(task_id)',
});
