import type { TaskStepRecord } from '#shared/records/task';
import type { StepType } from '#shared/step-types';
import type { StepStatus } from '#shared/task-status';
import type { WorkflowStep } from '#shared/workflow/definition';

import { Id } from '../../core/ids';
import { getDb, getRawDb, now } from '../client';
import { taskSteps } from '../schema/tasks';
import { flag, integer, type RecordOf, table, text } from '../table';

type TaskStepRow = RecordOf<typeof taskSteps>;

/** What tells which step of a workflow a record belongs to, and how it ended. */
const stepOutlines = table('step_outlines', {
  id: text('PRIMARY KEY'),
  stepName: text('NOT NULL'),
  stepType: text('NOT NULL').of<StepType>(),
  status: text('NOT NULL').of<StepStatus>(),
  /** Of earlier versions, only steps that ran an attempt have one. */
  workflowStepId: text(),
  runsOnce: flag('NOT NULL'),
});

const STEP_ID =
  "coalesce(workflow_step_id, CASE WHEN json_valid(step_inputs) THEN step_inputs ->> '$.stepId' END)";

export type StepOutline = RecordOf<typeof stepOutlines>;

/** What a step has given, as JSON. */
const stepResults = table('step_results', {
  workflowStepId: text('NOT NULL'),
  stepOutputs: text('NOT NULL'),
});

/** What the record of a step says about its outcome. */
const stepOutcomes = table('step_outcomes', {
  attempt: integer('NOT NULL'),
  status: text('NOT NULL').of<StepStatus>(),
  completedAt: text(),
  stepOutputs: text(),
});

export type StepOutcome = RecordOf<typeof stepOutcomes>;

export type PlannedStep = Pick<TaskStepRecord, 'id' | 'stepName' | 'stepType' | 'order'> & {
  readonly workflowStepId: string;
};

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

  /** Stores steps that are still to run. All at once, since there can be hundreds. */
  createAll(taskId: string, attempt: number, steps: readonly PlannedStep[]): void {
    getRawDb()
      .prepare(
        `INSERT INTO task_steps
           (id, task_id, attempt, status, step_name, step_type, step_order, workflow_step_id)
         SELECT value ->> 'id', ?, ?, 'PENDING', value ->> 'stepName', value ->> 'stepType',
           value ->> 'order', value ->> 'workflowStepId'
         FROM json_each(?)`,
      )
      .run(taskId, attempt, JSON.stringify(steps));
  },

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

  /** 0 for a task that has not run. */
  latestAttempt(taskId: string): number {
    const row = getRawDb()
      .prepare('SELECT max(attempt) AS latest FROM task_steps WHERE task_id = ?')
      .get(taskId);
    return Number(row?.['latest'] ?? 0);
  },

  /** The steps of an attempt without their logs and data, of which a long loop leaves a lot. */
  outlines: (taskId: string, attempt: number): StepOutline[] =>
    getDb().read(
      stepOutlines,
      `SELECT id, step_name, step_type, status, runs_once, ${STEP_ID} AS workflow_step_id
       FROM task_steps WHERE task_id = ? AND attempt = ? ORDER BY step_order, rowid`,
      taskId,
      attempt,
    ),

  /** What the steps of a type have given in the latest attempt, also those that it took over. */
  resultsOf: (taskId: string, stepType: StepType): RecordOf<typeof stepResults>[] =>
    getDb().read(
      stepResults,
      `SELECT ${STEP_ID} AS workflow_step_id, step_outputs FROM task_steps
       WHERE task_id = ?1 AND step_type = ?2 AND status = 'SUCCEEDED'
         AND attempt = (SELECT max(attempt) FROM task_steps WHERE task_id = ?1)
         AND ${STEP_ID} IS NOT NULL AND step_outputs IS NOT NULL`,
      taskId,
      stepType,
    ),

  /**
   * How the step last ended in the task. Inside of loops and calls, their names stand before that of
   * the step.
   */
  lastRecorded(taskId: string, step: Pick<WorkflowStep, 'name' | 'type'>): StepOutcome | null {
    const nested = ` › ${step.name}`;
    const [outcome] = getDb().read(
      stepOutcomes,
      `SELECT attempt, status, completed_at, step_outputs FROM task_steps
       WHERE task_id = ? AND step_type = ? AND (step_name = ? OR substr(step_name, ?) = ?)
       ORDER BY attempt DESC, step_order DESC, rowid DESC LIMIT 1`,
      taskId,
      step.type,
      step.name,
      -[...nested].length,
      nested,
    );
    return outcome ?? null;
  },

  /** Gives a new record the outcome of one from an earlier attempt. */
  copyOutcome(id: string, earlierId: string, logs: string): void {
    getRawDb()
      .prepare(
        `UPDATE task_steps SET logs = :logs,
           (status, started_at, completed_at, step_inputs, step_outputs, state_snapshot) =
             (SELECT status, coalesce(started_at, completed_at, :time),
                coalesce(completed_at, :time), step_inputs, step_outputs, state_snapshot
              FROM task_steps WHERE id = :earlierId)
         WHERE id = :id`,
      )
      .run({ id, earlierId, logs, time: now() });
  },

  /** Notes that the step has begun what must not happen twice. */
  markRunsOnce: (id: string, runsOnce = true): void =>
    void getDb().update(taskSteps, { id }, { runsOnce }),

  /** The names of the running steps that nobody may repeat unasked. */
  runningOnce: (taskId: string): string[] =>
    getDb()
      .list(taskSteps, { where: { taskId, status: 'RUNNING', runsOnce: true } })
      .map(({ stepName }) => stepName),

  /** Ends the running steps of the task, or of one attempt only, and gives their ids. */
  cancelRunning: (taskId: string, attempt: number | null = null): string[] =>
    getRawDb()
      .prepare(
        `UPDATE task_steps SET status = 'CANCELLED', completed_at = :time
         WHERE task_id = :taskId AND status = 'RUNNING' AND attempt = coalesce(:attempt, attempt)
         RETURNING id`,
      )
      .all({ taskId, attempt, time: now() })
      .map((row) => String(row['id'])),

  /** Ends the steps of an attempt that it has not reached, and gives their ids. */
  skipPending: (taskId: string, attempt: number): string[] =>
    getRawDb()
      .prepare(
        `UPDATE task_steps SET status = 'SKIPPED', completed_at = :time
         WHERE task_id = :taskId AND status = 'PENDING' AND attempt = :attempt
         RETURNING id`,
      )
      .all({ taskId, attempt, time: now() })
      .map((row) => String(row['id'])),
};

function toStep({
  stepOrder,
  runsOnce: _runsOnce,
  workflowStepId: _stepId,
  ...row
}: TaskStepRow): TaskStepRecord {
  return { ...row, order: stepOrder };
}
