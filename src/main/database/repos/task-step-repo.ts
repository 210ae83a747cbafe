import type { TaskStepRecord } from '#shared/records/task';
import type { StepType } from '#shared/step-types';

import { Id } from '../../core/ids';
import { getDb, getRawDb, now } from '../client';
import { taskSteps } from '../schema/tasks';
import type { RecordOf } from '../table';

type TaskStepRow = RecordOf<typeof taskSteps>;

export type TaskStepPatch = Partial<Omit<TaskStepRecord, 'id' | 'taskId'>>;

const MAX_STEP_LOG_CHARS = 200_000;

export const taskStepRepo = {
  create: (
    taskId: string,
    stepName: string,
    stepType: StepType,
    order: number,
    attempt = 1,
  ): TaskStepRecord =>
    toStep(
      getDb().insert(taskSteps, {
        id: Id.taskStep(),
        taskId,
        stepName,
        stepType,
        status: 'PENDING',
        stepOrder: order,
        attempt,
      }),
    ),

  update(id: string, { order, ...patch }: TaskStepPatch): void {
    getDb().update(taskSteps, { id }, { ...patch, stepOrder: order });
  },

  getById(id: string): TaskStepRecord | null {
    const row = getDb().one(taskSteps, { id });
    return row && toStep(row);
  },

  /** Adds a line to the step's log. A full log loses its oldest text. */
  appendLog(id: string, line: string): void {
    getRawDb()
      .prepare(
        `UPDATE task_steps SET logs = substr(coalesce(logs, '') || ? || char(10), ?) WHERE id = ?`,
      )
      // SQLite's functions on text stop at a zero character, which programs do print.
      .run(line.replaceAll('\0', ''), -MAX_STEP_LOG_CHARS, id);
  },

  /** In the order in which they ran. */
  listByTask: (taskId: string): TaskStepRecord[] =>
    getDb()
      .list(taskSteps, { where: { taskId }, order: ['attempt asc', 'stepOrder asc', 'rowid asc'] })
      .map(toStep),

  /** Ends the running steps of the task, or of one attempt only. */
  cancelRunning(taskId: string, attempt?: number): void {
    getDb().update(
      taskSteps,
      { taskId, status: 'RUNNING', ...(attempt === undefined ? {} : { attempt }) },
      { status: 'CANCELLED', completedAt: now() },
    );
  },
};

function toStep({ stepOrder, ...row }: TaskStepRow): TaskStepRecord {
  return { ...row, order: stepOrder };
}
