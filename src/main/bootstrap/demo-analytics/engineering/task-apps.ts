/*
 * Builds two small apps over the `dev_tasks` table: a form that inserts a task into the active
 * sprint and one that changes an existing task. Each form hands its values to a workflow, where
 * they reach a fixed SQL statement as named parameters. The statement returns the key of the row
 * it wrote, a second step demands that key, and a third words the confirmation. Field keys,
 * parameter names and the returned column's alias are joined by plain strings, so a rename on one
 * side has to be made on the other too.
 */
import { DEMO_TEAM } from '#shared/demo-data/demo-team';
import type { AppFormField } from '#shared/records/app';

import { ONLY_FAILURES, step, wf } from '../../../workflows/workflow-builder';
import { formField } from '../../apps/form-field';
import { taskApp } from '../../apps/task-app';
import { storeBuiltInApp } from '../../built-in-app';
import { DEMO_DB_CONNECTION_ID } from '../demo-dashboard-kit/sources';

// Two apps with which people change the tasks that the engineering dashboards show. What they write
// carries the mark `user_edited`, so that it outlives the daily renewal of the sample data.

export const ADD_TASK_APP_ID = 'seed-demo-app-add-dev-task';
export const UPDATE_TASK_APP_ID = 'seed-demo-app-update-dev-task';

/**
 * 'To Do' and 'Done' are compared literally in the SQL below, and the five labels are also the
 * keys of the status badges in `scope.ts`. Rename one here and the statements stop recognising it
 * or its badge loses its colour.
 */
const STATUSES = ['To Do', 'In Progress', 'In Review', 'Blocked', 'Done'];
/**
 * The same four labels are the keys of the priority badges in `scope.ts`, and 'Medium' is the
 * default of the form for new tasks.
 */
const PRIORITIES = ['Critical', 'High', 'Medium', 'Low'];
const TYPES = ['Feature', 'Bug', 'Chore', 'Spike'];
const COMPONENTS = ['API', 'Web', 'Mobile', 'Infra', 'Data'];

/**
 * Has to be called after this module has loaded: the function itself is hoisted, but the two app
 * builders it calls are constants defined further down.
 */
export function installDevTaskApps(): void {
  storeBuiltInApp(addDevTaskApp());
  storeBuiltInApp(updateDevTaskApp());
}

const addDevTaskApp = () =>
  taskApp({
    id: ADD_TASK_APP_ID,
    formId: 'seed-demo-form-add-dev-task',
    name: 'Add Engineering Task',
    description: 'Adds a task to the current sprint of the sample engineering team.',
    submitLabel: 'Add task',
    fields: addDevTaskFields(),
    workflow: addDevTaskWorkflow(),
  });

const updateDevTaskApp = () =>
  taskApp({
    id: UPDATE_TASK_APP_ID,
    formId: 'seed-demo-form-update-dev-task',
    name: 'Update Engineering Task',
    description: "Changes a task's owner, status, priority, progress or due date.",
    submitLabel: 'Save',
    fields: updateDevTaskFields(),
    workflow: updateDevTaskWorkflow(),
  });

/**
 * A required select at half width. Without a default the property is left out altogether instead
 * of being set to undefined; the update form relies on this, since its values come from the row
 * being edited.
 */
const choice = (
  id: string,
  key: string,
  label: string,
  options: string[],
  defaultValue?: string,
): AppFormField =>
  formField(id, key, label, 'select', {
    required: true,
    width: 'half',
    options,
    ...(defaultValue && { defaultValue }),
  });

/**
 * The option is the member's name, and that name is what lands in `assignee`; no id is stored.
 */
const owner = () =>
  choice(
    'f-assignee',
    'assignee',
    'Owner',
    DEMO_TEAM.map(({ name }) => name),
  );

/**
 * The one optional field in both forms. An empty date arrives in SQL as '' and `nullif` turns it
 * into NULL, which also keeps such a task from counting as overdue.
 */
const dueDate = () => formField('f-due', 'due_date', 'Due', 'date', { width: 'half' });

/**
 * There is no field for status or progress because the insert fixes them at 'To Do' and 0.
 */
export const addDevTaskFields = (): AppFormField[] => [
  formField('f-title', 'title', 'Task', 'text', {
    required: true,
    maxLength: 200,
    placeholder: 'Add rate limiting to the partner API',
  }),
  owner(),
  choice('f-type', 'type', 'Type', TYPES, 'Feature'),
  choice('f-priority', 'priority', 'Priority', PRIORITIES, 'Medium'),
  choice('f-component', 'component', 'Component', COMPONENTS, 'API'),
  formField('f-points', 'story_points', 'Story points', 'number', {
    required: true,
    width: 'half',
    min: 1,
    max: 21,
    step: 1,
    defaultValue: 3,
  }),
  dueDate(),
];

/** The dashboard fills the form from a row of its table, whose columns have the names of these keys. */
export const updateDevTaskFields = (): AppFormField[] => [
  formField('f-key', 'task_key', 'Task key', 'text', {
    required: true,
    width: 'half',
    readOnly: true,
  }),
  owner(),
  formField('f-title', 'title', 'Task', 'text', { required: true, maxLength: 200 }),
  choice('f-status', 'status', 'Status', STATUSES),
  choice('f-priority', 'priority', 'Priority', PRIORITIES),
  formField('f-progress', 'progress', 'Progress %', 'number', {
    required: true,
    width: 'half',
    min: 0,
    max: 100,
    step: 5,
    helpText: 'Set to 100 automatically when the status is Done.',
  }),
  dueDate(),
];

/** In the form of all times in the sample data. */
const NOW = "strftime('%Y-%m-%dT%H:%M:%S', 'now', 'localtime')";

/**
 * The new key is one above the highest number after the four characters 'ORV-': with ORV-142 on
 * top it is ORV-143, and in an empty table ORV-101. Estimated hours are four per story point, so 3
 * points give 12. Selecting from `sprints` supplies the sprint's name and id, and it also means
 * that nothing is inserted or returned when no sprint is active.
 */
const INSERT_TASK = `
INSERT INTO dev_tasks (
  task_key, title, type, priority, status, assignee, sprint, sprint_id, component, story_points,
  estimate_hours, spent_hours, progress, created_at, due_date, is_overdue, reopened, user_edited
)
SELECT
  'ORV-' || (SELECT coalesce(max(CAST(substr(task_key, 5) AS INTEGER)), 100) + 1 FROM dev_tasks),
  :title, :type, :priority, 'To Do', :assignee, name, id, :component, CAST(:points AS INTEGER),
  CAST(:points AS INTEGER) * 4.0, 0, 0, ${NOW}, nullif(:due, ''), 0, 0, 1
FROM sprints WHERE status = 'Active'
RETURNING task_key AS "an active sprint"`;

// Each value is computed from the row as it was. Sample tasks may start in the coming days.
const UPDATE_TASK = `
UPDATE dev_tasks SET
  title = :title,
  assignee = :assignee,
  status = :status,
  priority = :priority,
  progress = CASE :status WHEN 'Done' THEN 100
    ELSE max(0, min(100, CAST(:progress AS INTEGER))) END,
  due_date = nullif(:due, ''),
  started_at = CASE :status WHEN 'To Do' THEN NULL ELSE coalesce(started_at, ${NOW}) END,
  completed_at = CASE :status WHEN 'Done' THEN coalesce(completed_at, ${NOW}) END,
  cycle_days = CASE :status WHEN 'Done' THEN max(0, round(
    julianday(coalesce(completed_at, ${NOW})) - julianday(coalesce(started_at, ${NOW})), 2)) END,
  is_overdue = :status <> 'Done' AND coalesce(nullif(:due, '') < date('now', 'localtime'), 0),
  user_edited = 1
WHERE task_key = :key
RETURNING task_key AS "a task with this key"`;

/**
 * The parameter names are those in the SQL, the values are form keys; they differ where `points`
 * reads `story_points` and `due` reads `due_date`.
 */
export const addDevTaskWorkflow = () =>
  taskWorkflow({
    id: 'seed-demo-wf-add-dev-task',
    name: 'Add Engineering Task',
    description: 'Adds a task to the current sprint in the sample engineering database.',
    steps: ['add-task', 'add-check', 'add-summary'],
    change: 'Insert the task',
    sql: INSERT_TASK,
    parameters: {
      title: 'title',
      type: 'type',
      priority: 'priority',
      assignee: 'assignee',
      component: 'component',
      points: 'story_points',
      due: 'due_date',
    },
    outputKey: 'insertedTask',
    needs: 'an active sprint',
    summary:
      '**{{ input.params.title }}** added to the current sprint for **{{ input.params.assignee }}**.',
  });

/**
 * Status drives several columns. Done forces progress to 100 and keeps an earlier completion time
 * if there is one. Moving a finished task back to In Progress empties `completed_at` and
 * `cycle_days` but keeps `started_at`, while To Do clears the start as well. A task started two
 * and a half days before completion gets 2.5 cycle days, and a start in the future gives 0. A task
 * due today is not yet overdue.
 */
export const updateDevTaskWorkflow = () =>
  taskWorkflow({
    id: 'seed-demo-wf-update-dev-task',
    name: 'Update Engineering Task',
    description: 'Updates one task in the sample engineering database.',
    steps: ['update-task', 'update-check', 'update-summary'],
    change: 'Update the task',
    sql: UPDATE_TASK,
    parameters: {
      key: 'task_key',
      title: 'title',
      assignee: 'assignee',
      status: 'status',
      priority: 'priority',
      progress: 'progress',
      due: 'due_date',
    },
    outputKey: 'updatedTask',
    needs: 'a task with this key',
    summary:
      '**{{ input.params.task_key }}** is now **{{ input.params.status }}** ({{ input.params.assignee }}).',
  });

interface TaskChange {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  /**
   * Ids of the three steps, in the order in which they run.
   */
  readonly steps: readonly [change: string, check: string, summary: string];
  readonly change: string;
  /**
   * Must end in a RETURNING clause whose alias equals `needs`, or the check fails even though the
   * row was written.
   */
  readonly sql: string;
  /** The key of the form's field for each parameter of the statement. */
  readonly parameters: Readonly<Record<string, string>>;
  /**
   * The check looks for the first returned row under this name with `First` appended, such as
   * `insertedTaskFirst`.
   */
  readonly outputKey: string;
  /** The column that the statement gives back. The user reads its name when no row was written. */
  readonly needs: string;
  readonly summary: string;
}

function taskWorkflow({ steps: [change, check, summary], ...task }: TaskChange) {
  // No step is repeated, and the workflow as a whole has no retries either. A second run of the
  // insert would work out the next free key and add the same task again.
  const once = { retryCount: 0, timeoutSeconds: 60 };
  // Turns the pair `points: 'story_points'` into `points: '{{ input.params.story_points }}'`, so
  // the SQL text stays the same for every submission and just the parameters vary.
  const parameters = Object.entries(task.parameters).map(([name, key]) => [
    name,
    `{{ input.params.${key} }}`,
  ]);
  return wf(
    task.id,
    task.name,
    task.description,
    [
      step(
        change,
        1,
        task.change,
        'DATABASE_SQL',
        {
          connectionId: DEMO_DB_CONNECTION_ID,
          sql: task.sql.trim(),
          parameters: JSON.stringify(Object.fromEntries(parameters)),
          outputKey: task.outputKey,
        },
        once,
      ),
      // A statement that finds no row is no failure to the database. To the user it is.
      step(
        check,
        2,
        'Make sure that a task was written',
        'DATA_VALIDATE',
        { source: `results.${task.outputKey}First`, requiredFields: task.needs },
        once,
      ),
      step(
        summary,
        3,
        'Confirm',
        'DATA_MAPPING',
        { mappings: [{ key: 'summary', value: task.summary }] },
        once,
      ),
    ],
    {
      maxRetries: 0,
      timeoutMinutes: 5,
      notifications: ONLY_FAILURES,
    },
  );
}
