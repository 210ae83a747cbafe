/*
 * Builds the three apps that update, add and delete a task, and stores them. Each app joins a form
 * to the workflow that its submission runs. The field keys are the link between them: the
 * workflows read them as input.params, and the row buttons of the dashboard fill them in by the
 * same names. A key renamed here has to be renamed in both other places.
 */
import type { AppFormField } from '#shared/records/app';

import { formField } from '../apps/form-field';
import { taskApp } from '../apps/task-app';
import { storeBuiltInApp } from '../built-in-app';
import { TASK_TRACKER_APPS } from '../built-in-ids';
import { MEMBERS, PROJECTS, STATUSES } from './task-sheet';
import { addTaskWorkflow, deleteTaskWorkflow, updateTaskStatusWorkflow } from './task-workflows';

/** Stores the apps that change the sheet. What people have changed in them since stays. */
export function installTaskTrackerApps(): void {
  // The builders are constants declared further down, so this may run only after the module has
  // been loaded, not while it loads.
  for (const app of [updateTaskStatusApp(), addTaskApp(), deleteTaskApp()]) {
    storeBuiltInApp(app);
  }
}

const updateTaskStatusApp = () =>
  taskApp({
    id: TASK_TRACKER_APPS.update.id,
    formId: TASK_TRACKER_APPS.update.formId,
    name: 'Update Task Status',
    description:
      'Sets a task\'s status and progress in the Team Status Tracker sheet. Opened from the Task Tracker dashboard\'s "Update status" row action, which fills in every field automatically.',
    formDescription:
      'Member and task are shown for confirmation only — always updates the exact row this was opened from.',
    fields: updateTaskStatusFormFields(),
    submitLabel: 'Save',
    workflow: updateTaskStatusWorkflow(),
  });

/**
 * No button passes values to this form: the dashboard opens it from the action bar, where there is
 * no row.
 */
const addTaskApp = () =>
  taskApp({
    id: TASK_TRACKER_APPS.add.id,
    formId: TASK_TRACKER_APPS.add.formId,
    name: 'Add Task',
    description:
      'Adds one new task to the Team Status Tracker sheet. Opened from the Task Tracker dashboard\'s "+ Add Task" button.',
    formDescription:
      'Appends one new row to the Tasks tab. Needs its own GOOGLE_SHEET_ID secret set under this workflow (Workflows → Add Task → Secrets) — it is not shared with Update Task Status.',
    fields: addTaskFormFields(),
    submitLabel: 'Add task',
    workflow: addTaskWorkflow(),
  });

const deleteTaskApp = () =>
  taskApp({
    id: TASK_TRACKER_APPS.delete.id,
    formId: TASK_TRACKER_APPS.delete.formId,
    name: 'Delete Task',
    description:
      'Permanently removes one task from the Team Status Tracker sheet. Opened from the Task Tracker dashboard\'s "Delete" row action.',
    formDescription:
      'Member and task are shown for confirmation only — always removes the exact row this was opened from. Needs its own GOOGLE_SHEET_ID secret set under this workflow.',
    fields: deleteTaskFormFields(),
    submitLabel: 'Delete task',
    workflow: deleteTaskWorkflow(),
  });

/**
 * These are spread last over a field's own properties, so a caller can replace a default, even the
 * half width.
 */
type Facts = Partial<AppFormField>;

/** Takes half of the width. */
const half = (key: string, label: string, type: AppFormField['type'], facts: Facts = {}) =>
  formField(`f-${key}`, key, label, type, { width: 'half', ...facts });

const member = () => half('member', 'Member', 'select', { required: true, options: MEMBERS });
/**
 * Not required: a task without a project gets an empty cell.
 */
const project = () => half('project', 'Project', 'select', { options: PROJECTS });
const task = (facts: Facts = {}) =>
  formField('f-task', 'task', 'Task', 'text', { required: true, maxLength: 200, ...facts });
/**
 * The add form passes Normal as the default. The update form passes none, since its value comes
 * from the row.
 */
const priority = (facts: Facts = {}) =>
  half('priority', 'Priority', 'select', { options: ['High', 'Normal', 'Low'], ...facts });
const due = () => half('due', 'Due', 'date');
/**
 * Half days are allowed, so 2.5 is accepted and a negative number is not.
 */
const estimatedDays = (facts: Facts = {}) =>
  half('estimatedDays', 'Estimated days', 'number', { min: 0, step: 0.5, ...facts });
const assignedBy = (facts: Facts = {}) => half('assignedBy', 'Assigned by', 'text', facts);
/**
 * The workflows turn this into the text TRUE or FALSE, so an unticked box still writes a value
 * into the cell.
 */
const absent = (label: string, facts: Facts = {}) =>
  formField('f-absent', 'absent', label, 'checkbox', { defaultValue: false, ...facts });

/** Which row it is, and what stood in it when the form was opened. */
const openedRow = () => [
  formField('f-row', 'rowIndex', 'Row', 'hidden', { required: true }),
  formField('f-seen', 'seenRow', 'Row as it was', 'hidden', { required: true }),
];

/**
 * The update workflow rewrites columns B to K as a whole. Each of those ten columns therefore has
 * a field here, because a value that the form lacks would be cleared from the sheet. The hidden
 * pair at the end lets the workflow find the row and compare it.
 */
export const updateTaskStatusFormFields = (): AppFormField[] => [
  member(),
  project(),
  task(),
  priority(),
  due(),
  estimatedDays(),
  assignedBy(),
  half('status', 'Status', 'select', { required: true, options: STATUSES, defaultValue: 'New' }),
  half('progress', 'Progress', 'number', {
    required: true,
    min: 0,
    max: 100,
    step: 5,
    defaultValue: 0,
    helpText: '0-100.',
  }),
  absent('Member was absent that day'),
  ...openedRow(),
];

/**
 * There is no status or progress here, as the workflow writes New and 0 itself. The hidden row
 * fields are absent too: a new task is appended, so there is no earlier row to compare.
 */
export const addTaskFormFields = (): AppFormField[] => [
  member(),
  project(),
  task({ placeholder: 'Add pagination to the invoices endpoint' }),
  priority({ defaultValue: 'Normal' }),
  due(),
  estimatedDays({ placeholder: 'e.g. 2.5' }),
  assignedBy({ placeholder: 'Your name' }),
  absent('Mark this member absent today', {
    helpText:
      "Optional. Logs an absence on today's row in the Tasks tab — independent of whatever Task text is above.",
  }),
];

/**
 * Member and task are read-only texts that tell people which task will go and that fill the
 * closing message. What is deleted depends on the hidden row number, once the workflow has
 * compared the row with seenRow.
 */
export const deleteTaskFormFields = (): AppFormField[] => [
  half('member', 'Member', 'text', {
    required: true,
    readOnly: true,
    helpText: 'Filled in by "Delete", beside a task on the Task Tracker dashboard.',
  }),
  half('task', 'Task', 'text', { required: true, readOnly: true }),
  formField('f-notice', 'notice', 'Gone for good', 'notice', {
    helpText:
      "This permanently removes the row from the Tasks tab. It cannot be undone from Orvane — only from Google Sheets' own version history.",
  }),
  ...openedRow(),
];
