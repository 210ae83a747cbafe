import {
  MOST_OUTCOMES,
  NEWEST_TASKS,
  OPENED_FOLDER_WORKFLOW_ID,
  type Task,
  type TaskOutcomes,
} from '#shared/records/task';
import type { TaskSource } from '#shared/task-source';
import type { TaskStatus } from '#shared/task-status';

import { getDb, now, safeParse, toJson, withTransaction } from '../client';
import { taskVibeMessages } from '../schema/chat-coding';
import { metrics } from '../schema/settings';
import { fileChanges, repairHistory, taskAttachments, tasks, taskSteps } from '../schema/tasks';
import { integer, type RecordOf, table, text } from '../table';
import { openLogins, readAddress, sealAddress, sealLogins } from './repository-address';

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
  errorMessage: text(),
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
const OUTCOME = table('task_outcomes', {
  id: text('PRIMARY KEY'),
  name: text('NOT NULL'),
  status: text('NOT NULL').of<TaskStatus>(),
  errorMessage: text(),
  createdAt: text('NOT NULL'),
  startedAt: text(),
  completedAt: text(),
});
const taskCounts = table('task_counts', { taskCount: integer('NOT NULL') });
const foundTasks = table('found_tasks', { id: text('PRIMARY KEY') });
const workflowRuns = table('workflow_runs', { workflowId: text('NOT NULL'), ...RUN_STATISTICS });

/** All columns, but without the texts that make a list of tasks many megabytes long. */
const OUTLINE = tasks.fields
  .map(({ property, column }) => {
    if (property === 'workflowSnapshot' || property === 'executionState')
      return `NULL AS ${column}`;
    // What a service sent along can be long, too.
    return property === 'inputJson'
      ? `CASE WHEN source LIKE 'webhook:%' AND json_valid(${column})
           THEN json_remove(${column}, '$.payload') ELSE ${column} END AS ${column}`
      : column;
  })
  .join(', ');

/** Counts the runs of each group. Beside max(), SQLite takes the status from that same newest row. */
const RUN_FIGURES = 'count(*) AS run_count, max(created_at) AS last_run_at, status AS last_status';

export const taskRepo = {
  create({ input, repositoryUrl, workflowSnapshot, ...task }: NewTask): Task {
    const time = now();
    return toTask(
      getDb().insert(tasks, {
        ...task,
        repositoryUrl: sealAddress(repositoryUrl),
        workflowSnapshot: workflowSnapshot && sealLogins(workflowSnapshot),
        inputJson: sealedJson(input),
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
  update(id: string, { input, repositoryUrl, workflowSnapshot, ...patch }: TaskPatch): Task | null {
    getDb().update(
      tasks,
      { id },
      {
        ...patch,
        repositoryUrl: sealAddress(repositoryUrl),
        workflowSnapshot: workflowSnapshot && sealLogins(workflowSnapshot),
        inputJson: sealedJson(input),
        updatedAt: now(),
      },
    );
    return taskRepo.get(id);
  },

  get(id: string): Task | null {
    const row = getDb().one(tasks, { id });
    return row && toTask(row);
  },

  /** Newest first. Like the next two it leaves out workflows and checkpoints. */
  list: (status?: TaskStatus, { limit = NEWEST_TASKS, offset = 0 }: Page = {}): Task[] =>
    status ? outlines('status', status, limit, offset) : outlines('1', 1, limit, offset),

  /** The runs of an app, whatever started them; newest first. */
  listByApp: (appId: string, { limit = 100, offset = 0 }: Page = {}): Task[] =>
    outlines(APP_ID, appId, limit, offset),

  /** Newest first. */
  listByWorkflow: (workflowId: string, { limit = 100, offset = 0 }: Page = {}): Task[] =>
    outlines('workflow_id', workflowId, limit, offset),

  /** Whether a run of the app has one of the states, however many came after it. */
  hasAppRun: (appId: string, statuses: readonly TaskStatus[]): boolean =>
    getDb().read(
      foundTasks,
      `SELECT id FROM tasks WHERE ${APP_ID} = ?
       AND status IN (SELECT value FROM json_each(?)) LIMIT 1`,
      appId,
      JSON.stringify(statuses),
    ).length > 0,

  /** How often each app ran from its own page, and how its last run stands. */
  appRunStats: () =>
    getDb().read(
      appRuns,
      `SELECT ${APP_ID} AS app_id, ${RUN_FIGURES} FROM tasks
       WHERE source = ? AND app_id IS NOT NULL GROUP BY app_id`,
      'app' satisfies TaskSource,
    ),

  workflowRunStats: () =>
    getDb().read(
      workflowRuns,
      `SELECT workflow_id, ${RUN_FIGURES} FROM tasks GROUP BY workflow_id`,
    ),

  /** Without the tasks that only hold a folder open. */
  countByStatus: (statuses: readonly TaskStatus[]): number =>
    getDb().count(tasks, { status: statuses }) -
    getDb().count(tasks, { status: statuses, workflowId: OPENED_FOLDER_WORKFLOW_ID }),

  /** Oldest first, because a queue must neither lose nor overtake anybody. */
  listByStatuses: (statuses: readonly TaskStatus[], { limit = 100_000 } = {}): Task[] =>
    getDb()
      .list(tasks, { where: { status: statuses }, order: OLDEST_FIRST, limit })
      .map(toTask),

  /** What decides whether a queued task can start, without what makes its record long. */
  listQueued: (): QueuedTask[] =>
    getDb().read(
      queuedTasks,
      `SELECT id, workspace_root, project_id, error_message FROM tasks WHERE status = 'QUEUED'
       ORDER BY created_at, rowid`,
    ),

  /** The tasks that were given a folder whose path begins so, whatever its letter case. */
  listByWorkspaceRoot: (beginning: string): Task[] =>
    getDb()
      .read(
        tasks,
        'SELECT * FROM tasks WHERE substr(workspace_root, 1, length(?1)) = ?1 COLLATE NOCASE',
        beginning,
      )
      .map(toTask),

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

  /**
   * What became of the tasks of a period, and how many there were in the one of the same length before.
   * Without those that only hold a folder open.
   */
  outcomes(from: string, to: string): TaskOutcomes {
    const length = Date.parse(to) - Date.parse(from);
    const earlier = [from, to].map((end) => new Date(Date.parse(end) - length).toISOString());
    const columns = OUTCOME.fields.map(({ column }) =>
      column === 'error_message' ? `substr(${column}, 1, 500) AS ${column}` : column,
    );
    const [count] = getDb().read(
      taskCounts,
      `SELECT count(*) AS task_count FROM tasks WHERE created_at BETWEEN ? AND ? AND workflow_id <> ?`,
      ...earlier,
      OPENED_FOLDER_WORKFLOW_ID,
    );
    return {
      before: count?.taskCount ?? 0,
      tasks: getDb().read(
        OUTCOME,
        `SELECT ${columns.join(', ')} FROM tasks WHERE created_at BETWEEN ? AND ? AND workflow_id <> ?
         ORDER BY created_at DESC, rowid DESC LIMIT ?`,
        from,
        to,
        OPENED_FOLDER_WORKFLOW_ID,
        MOST_OUTCOMES,
      ),
    };
  },

  /** The newest task of the source that has one of the statuses. */
  latestBySource(source: TaskSource, status: readonly TaskStatus[]): Task | null {
    const where = { source, status };
    const [row] = getDb().list(tasks, { where, order: NEWEST_FIRST, limit: 1 });
    return row ? toTask(row) : null;
  },

  /** Newest first. */
  listBySource: (source: TaskSource): Task[] =>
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

/** The newest tasks of which `term` has the value. */
function outlines(term: string, value: string | number, limit: number, offset: number): Task[] {
  const sql = `SELECT ${OUTLINE} FROM tasks WHERE ${term} = ?
    ORDER BY created_at DESC, rowid DESC LIMIT ? OFFSET ?`;
  return getDb().read(tasks, sql, value, limit, offset).map(toTask);
}

function sealedJson(input: Task['input'] | undefined) {
  const json = toJson(input);
  return json && sealLogins(json);
}

function toTask({ inputJson, repositoryUrl, workflowSnapshot, ...row }: TaskRow): Task {
  return {
    ...row,
    workflowSnapshot: workflowSnapshot && openLogins(workflowSnapshot, row.id),
    repositoryUrl: readAddress(repositoryUrl, row.id),
    input: safeParse<Task['input']>(inputJson && openLogins(inputJson, row.id), null),
  };
}
