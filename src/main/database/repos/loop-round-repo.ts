import { getDb } from '../client';
import { taskLoopRounds } from '../schema/tasks';

/** The saved state of each round of a task's loops, under a key of the round. */
export const loopRoundRepo = {
  get: (taskId: string, key: string): string | null =>
    getDb().one(taskLoopRounds, { id: rowId(taskId, key) })?.state ?? null,

  save(taskId: string, key: string, state: string): void {
    getDb().upsert(taskLoopRounds, { id: rowId(taskId, key), taskId, state });
  },

  removeAll(taskId: string): void {
    getDb().delete(taskLoopRounds, { taskId });
  },
};

const rowId = (taskId: string, key: string) => `${taskId} ${key}`;
