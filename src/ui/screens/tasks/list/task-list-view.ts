/*
 * Feeds tasks and schedules into the shared Collection as one list of rows, and refreshes
 * everything the task screen depends on. Records flow from the stores through rowsOf, and the
 * signals recompute when a store changes. A refresh runs five loads side by side, and summary
 * turns their outcomes into either a text of minor failures or an error. It must be provided by a
 * component, and whatever is below that component shares the one instance.
 */
import { Injectable, computed, inject } from '@angular/core';

import { Collection } from '../../../kit/collection/collection';
import { momentText } from '../../../kit/time/moment-text';
import { failureText } from '../../../services/failure-text';
import { TaskStore } from '../../../services/task-store';
import { WorkflowStore } from '../../../services/workflow-store';
import { RecentFolders } from '../folders/recent-folders';
import { ScheduleStore } from '../schedules/schedule-store';
import { TASK_FILTERS } from './task-filters';
import { type TaskRow, rowsOf } from './task-row';

/** The tasks and schedules. */
@Injectable()
export class TaskListView extends Collection<TaskRow, keyof typeof TASK_FILTERS> {
  constructor() {
    // Kept in local constants because the fields of this cannot be touched before super returns.
    // The closures below hold on to them.
    const tasks = inject(TaskStore);
    const schedules = inject(ScheduleStore);
    const workflows = inject(WorkflowStore);
    const folders = inject(RecentFolders);
    super({
      noun: 'task',
      // Schedules stand above the tasks, and would push them down.
      records: computed(() =>
        schedules.settled()
          ? rowsOf([...tasks.tasks(), ...tasks.failedBefore()], schedules.schedules())
          : [],
      ),
      leftOut: computed(() => {
        // An empty text when the store names no such moment, so nothing is said to be left out.
        const since = tasks.completeSince();
        return since
          ? `Of the finished tasks from before ${momentText(since)}, only the latest failures are listed.`
          : '';
      }),
      // The id alone would not do, as a task and a schedule may share one: 7 becomes "7-false" for
      // the task and "7-true" for the schedule.
      identify: ({ key }) => key,
      nameOf: ({ name }) => name,
      filters: TASK_FILTERS,
      pageSize: 15,
      selectsAllPages: true,
      // allSettled waits for all five, so one failure does not hide the results of the others.
      // Their order must match the Loads tuple, since summary takes them apart by position.
      load: async () =>
        summary(
          await Promise.allSettled([
            tasks.load(),
            schedules.load(),
            workflows.load(),
            tasks.loadRuns(),
            folders.load(),
          ]),
        ),
    });
  }
}

type Loads = readonly [
  tasks: PromiseSettledResult<Awaited<ReturnType<TaskStore['load']>>>,
  schedules: PromiseSettledResult<unknown>,
  workflows: PromiseSettledResult<unknown>,
  runs: PromiseSettledResult<unknown>,
  folders: PromiseSettledResult<unknown>,
];

/** What could not be read. It fails when tasks or schedules are missing. */
function summary([tasks, schedules, workflows, runs, folders]: Loads): string {
  const messages: string[] = [];
  if (tasks.status === 'rejected') {
    const reason = failureText(tasks.reason, 'The task service is unavailable.');
    messages.push(`Tasks could not be refreshed. ${reason}`);
  } else {
    // A load of tasks can succeed in part, and the value says which extras are missing.
    if (!tasks.value.pendingApprovalsLoaded) messages.push(UNKNOWN_APPROVALS);
    if (!tasks.value.activeStepsLoaded) messages.push(UNKNOWN_STEPS);
  }
  if (schedules.status === 'rejected') {
    const reason = failureText(schedules.reason, 'The scheduler is unavailable.');
    messages.push(`Scheduled tasks could not be refreshed. ${reason}`);
  }
  if (workflows.status === 'rejected') messages.push(UNKNOWN_WORKFLOWS);
  if (runs.status === 'rejected') messages.push(UNKNOWN_RUNS);
  if (folders.status === 'rejected') messages.push(UNKNOWN_FOLDERS);
  const text = messages.join(' ');
  // Thrown last, so that the error carries the minor failures too. If only the workflows fail,
  // their sentence is returned instead, and if nothing fails the text is empty.
  if (tasks.status === 'rejected' || schedules.status === 'rejected') throw new Error(text);
  return text;
}

/**
 * These constants stand below their use, which works because summary first runs after the module
 * has loaded.
 */
const UNKNOWN_APPROVALS =
  'Approval badges could not be refreshed. Review the Inbox before assuming no decision is required.';
const UNKNOWN_STEPS =
  'Some active-task step details could not be refreshed. Existing task status remains available.';
const UNKNOWN_WORKFLOWS =
  'Workflow choices are unavailable, so creating or editing tasks may be limited.';
const UNKNOWN_RUNS = 'Live preview indicators could not be refreshed.';
const UNKNOWN_FOLDERS = 'Recent project folders could not be refreshed.';
