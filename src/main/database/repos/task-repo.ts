import type { Task } from '#shared/records/task';
import type { TaskStatus } from '#shared/task-status';

import { getDb, now, safeParse, toJson, withTransaction } from '../client';
import { taskVibeMessages } from '../schema/chat-coding';
import { metrics } from '../schema/settings';
import { fileChanges, repairHistory, taskAttachments, tasks, taskSteps } from '../schema/tasks';
import { integer, type RecordOf, table, text } from '../table';

type TaskRow = RecordOf<typeof tasks>;

export type NewTask = Pick<Task, 'id' | 'name' | 'workflowId' | 'status'> &
  Partial<
    Pick<
      Task,
      | 'description'
      | 'retryCount'
      | 'repositoryUrl'
      | 'prompt'
      | 'input'
      | 'providerId'
      | 'model'
      | 'workspaceRoot'
      | 'source'
      | 'workflowSnapshot'
      | 'projectId'
      | 'projectOrder'
    >
  >;

export type TaskPatch = Partial<Omit<Task, 'id' | 'createdAt' | 'updatedAt'>>;

interface Page {
  limit?: number;
  offset?: number;
}

const queuedTasks = table('queued_tasks', {
  id: text('PRIMARY KEY'),
  workspaceRoot: text(),
  projectId: text(),
});

export type QueuedTask = RecordOf<typeof queuedTasks>;

const NEWEST_FIRST = ['createdAt desc', 'rowid desc'] as const;
const OLDEST_FIRST = ['createdAt asc', 'rowid asc'] as const;

/** The app whose run a task is. Damaged input belongs to none. */
const APP_ID = "CASE WHEN json_valid(input_json) THEN input_json ->> '$.appId' END";

const RUN_STATISTICS = {
  runCount: integer('NOT NULL'),
  lastRunAt: text('NOT NULL'),
  lastStatus: text('NOT NULL').of<TaskStatus>(),
};
const appRuns = table('app_runs', { appId: text('NOT NULL'), ...RUN_STATISTICS });
const workflowRuns = table('workflow_runs', { workflowId: text('NOT NULL'), ...RUN_STATISTICS });

/** Counts the runs of each group. Beside max(), SQLite takes the status from that same newest row. */
const RUN_FIGURES = 'count(*) AS run_count, max(created_at) AS last_run_at, status AS last_status';

export const taskRepo = {
  create({ input, ...task }: NewTask): Task {
    const time = now();
    return toTask(
      getDb().insert(tasks, {
        ...task,
        inputJson: toJson(input),
        createdAt: time,
        updatedAt: time,
        // A new task has not run, even when it was made from one that has.
        startedAt: null,
        completedAt: null,
        errorMessage: null,
        executionState: null,
        reply: null,
      }),
    );
  },

  /** Writes what the patch holds and returns the task, or null when there is none. */
  update(id: string, { input, ...patch }: TaskPatch): Task | null {
    getDb().update(tasks, { id }, { ...patch, inputJson: toJson(input), updatedAt: now() });
    return taskRepo.get(id);
  },

  get(id: string): Task | null {
    const row = getDb().one(tasks, { id });
    return row && toTask(row);
  },

  /** Newest first. */
  list: (status?: TaskStatus, { limit = 500, offset = 0 }: Page = {}): Task[] =>
    getDb()
      .list(tasks, { where: status ? { status } : {}, order: NEWEST_FIRST, limit, offset })
      .map(toTask),

  /** The runs of an app, whatever started them; newest first. */
  listByApp: (appId: string, { limit = 100, offset = 0 }: Page = {}): Task[] =>
    getDb()
      .read(
        tasks,
        `SELECT * FROM tasks WHERE ${APP_ID} = ?
         ORDER BY created_at DESC, rowid DESC LIMIT ? OFFSET ?`,
        appId,
        limit,
        offset,
      )
      .map(toTask),

  /** Newest first. */
  listByWorkflow: (workflowId: string, { limit = 100, offset = 0 }: Page = {}): Task[] =>
    getDb().list(tasks, { where: { workflowId }, order: NEWEST_FIRST, limit, offset }).map(toTask),

  /** How often each app ran from its own page, and how its last run stands. */
  appRunStats: () =>
    getDb().read(
      appRuns,
      `SELECT ${APP_ID} AS app_id, ${RUN_FIGURES} FROM tasks
       WHERE source = 'app' AND app_id IS NOT NULL GROUP BY app_id`,
    ),

  workflowRunStats: () =>
    getDb().read(
      workflowRuns,
      `SELECT workflow_id, ${RUN_FIGURES} FROM tasks GROUP BY workflow_id`,
    ),

  countByStatus: (statuses: readonly TaskStatus[]): number =>
    getDb().count(tasks, { status: statuses }),

  /** Oldest first, because a queue must neither lose nor overtake anybody. */
  listByStatuses: (statuses: readonly TaskStatus[], { limit = 100_000 } = {}): Task[] =>
    getDb()
      .list(tasks, { where: { status: statuses }, order: OLDEST_FIRST, limit })
      .map(toTask),

  /** What decides whether a queued task can start, without what makes its record long. */
  listQueued: (): QueuedTask[] =>
    getDb().read(
      queuedTasks,
      `SELECT id, workspace_root, project_id FROM tasks WHERE status = 'QUEUED'
       ORDER BY created_at, rowid`,
    ),

  /** Oldest first, both ends included. */
  listCreatedBetween: (from: string, to: string, limit = 25_000): Task[] =>
    getDb()
      .read(
        tasks,
        `SELECT * FROM tasks WHERE created_at BETWEEN ? AND ?
         ORDER BY created_at, rowid LIMIT ?`,
        from,
        to,
        Math.min(Math.max(limit, 1), 100_000),
      )
      .map(toTask),

  latestBySource(source: string): Task | null {
    const [row] = getDb().list(tasks, { where: { source }, order: NEWEST_FIRST, limit: 1 });
    return row ? toTask(row) : null;
  },

  /** Newest first. */
  listBySource: (source: string): Task[] =>
    getDb().list(tasks, { where: { source }, order: NEWEST_FIRST }).map(toTask),

  /** Deletes the task with everything that was recorded of its runs. */
  remove(id: string): void {
    const db = getDb();
    withTransaction(() => {
      for (const dependants of [
        taskSteps,
        taskAttachments,
        fileChanges,
        repairHistory,
        metrics,
        taskVibeMessages,
      ]) {
        db.delete(dependants, { taskId: id });
      }
      db.delete(tasks, { id });
    });
  },
};

function toTask({ inputJson, ...row }: TaskRow): Task {
  return { ...row, input: safeParse<Task['input']>(inputJson, null) };
}
