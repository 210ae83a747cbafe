import { Id } from '../../core/ids';
import { getDb, getRawDb, now } from '../client';
import { repairHistory } from '../schema/tasks';

/** An attempt to repair a task's build. */
export interface RepairEntry {
  readonly attempt: number;
  readonly errorType: string;
  readonly errorSummary: string;
  readonly fixApplied: string;
}

export const repairRepo = {
  record(taskId: string, { attempt, errorType, errorSummary, fixApplied }: RepairEntry): void {
    const entry = { attempt, errorType, errorSummary, fixApplied };
    getDb().insert(repairHistory, { ...entry, id: Id.repairHistory(), taskId, timestamp: now() });
  },

  listByTask: (taskId: string): RepairEntry[] =>
    getDb()
      .list(repairHistory, { where: { taskId }, order: ['attempt asc', 'rowid asc'] })
      .map(({ attempt, errorType, errorSummary, fixApplied }) => ({
        attempt,
        errorType,
        errorSummary,
        fixApplied,
      })),

  /** Keeps that many of the task's newest entries. */
  pruneByTask(taskId: string, keep: number): void {
    getRawDb()
      .prepare(
        `DELETE FROM repair_history WHERE task_id = :taskId AND id NOT IN (
           SELECT id FROM repair_history WHERE task_id = :taskId
           ORDER BY timestamp DESC, rowid DESC LIMIT :keep)`,
      )
      .run({ taskId, keep });
  },
};
