import { getDb, getRawDb } from '../client';
import { taskCheckpoints } from '../schema/tasks';

/** How far the run of a task has come, in all and in each round of its loops. */
export const taskCheckpointRepo = {
  /** Without a place, the data of the whole run. */
  get: (taskId: string, place = ''): string | null =>
    getDb().one(taskCheckpoints, { id: rowId(taskId, place) })?.state ?? null,

  save(taskId: string, state: string, place = ''): void {
    // By hand, since the state can be long and nobody needs it back.
    getRawDb()
      .prepare(
        `INSERT INTO task_checkpoints (id, task_id, state) VALUES (?, ?, ?)
         ON CONFLICT (id) DO UPDATE SET state = excluded.state`,
      )
      .run(rowId(taskId, place), taskId, state);
  },

  /** The states of all places that begin like this. */
  listUnder: (taskId: string, place: string): string[] =>
    getRawDb()
      .prepare('SELECT state FROM task_checkpoints WHERE task_id = ? AND instr(id, ?) = 1')
      .all(taskId, rowId(taskId, place))
      .map((row) => String(row['state'])),

  remove(taskId: string, place = ''): void {
    getDb().delete(taskCheckpoints, { id: rowId(taskId, place) });
  },

  removeUnder(taskId: string, place: string): void {
    getRawDb()
      .prepare('DELETE FROM task_checkpoints WHERE task_id = ? AND instr(id, ?) = 1')
      .run(taskId, rowId(taskId, place));
  },

  removeAll(taskId: string): void {
    getDb().delete(taskCheckpoints, { taskId });
  },
};

const rowId = (taskId: string, place: string) => `${taskId} ${place}`;
