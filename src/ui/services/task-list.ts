import type { Task } from '#shared/records/task';
import { ACTIVE_TASK_STATUSES, type TaskStatus } from '#shared/task-status';

import { compareTexts } from './compare-texts';

const SETTLED: readonly TaskStatus[] = ['COMPLETED', 'FAILED', 'CANCELLED', 'BLOCKED'];

/** It stopped, and needs somebody. */
export const FAILED: readonly TaskStatus[] = ['FAILED', 'BLOCKED'];

export const LIVE: readonly TaskStatus[] = ['QUEUED', ...ACTIVE_TASK_STATUSES];

/** Its steps may still change. */
export function isLive({ status }: Task): boolean {
  return LIVE.includes(status);
}

/** It has ended, and waits for nobody. */
export function isSettled({ status }: Task): boolean {
  return SETTLED.includes(status);
}

/** The list that screens show: the latest run of each app and every other task, newest first. */
export function latestTasks(answer: readonly (Task | null)[] | null | undefined): Task[] {
  const tasks: readonly (Task | null)[] = Array.isArray(answer) ? answer : [];
  const latest = new Map<string, Task>();
  for (const task of tasks) {
    if (!task) continue;
    const group = groupOf(task);
    const known = latest.get(group);
    if (known && timeOf(known) >= timeOf(task)) continue;
    latest.delete(group);
    latest.set(group, task);
  }
  return [...latest.values()].sort((one, other) => compareTexts(timeOf(other), timeOf(one)));
}

/** The list after a task changed. As an app's row it counts however old it is. */
export function withTask(tasks: readonly Task[], changed: Task): Task[] {
  const others = tasks.filter(
    (task) => task.id === changed.id || groupOf(task) !== groupOf(changed),
  );
  const isListed = others.some(({ id }) => id === changed.id);
  return latestTasks(
    isListed
      ? others.map((task) => (task.id === changed.id ? changed : task))
      : [changed, ...others],
  );
}

/** Whether the task is the run of an app. */
export const isAppRun = ({ input }: Task): boolean => Boolean(input?.['appId']);

/** The runs of apps that failed, and that nobody has repeated with success: the same entries count. */
export function openFailures(runs: readonly Task[]): Task[] {
  const done = runs.filter(({ status }) => status === 'COMPLETED');
  return runs.filter(
    (run) =>
      FAILED.includes(run.status) &&
      !done.some((other) => timeOf(other) > timeOf(run) && entriesOf(other) === entriesOf(run)),
  );
}

const entriesOf = ({ input }: Task): string => JSON.stringify({ ...input, _orvane: undefined });

/** Runs of one app make one group; any other task is a group of its own. */
function groupOf({ id, input }: Task): string {
  const appId = input?.['appId'];
  return typeof appId === 'string' && appId ? `app:${appId}` : id;
}

function timeOf({ updatedAt, createdAt }: Task): string {
  return updatedAt || createdAt;
}
