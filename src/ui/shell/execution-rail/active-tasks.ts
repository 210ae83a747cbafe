import type { Task } from '#shared/records/task';
import type { TaskStatus } from '#shared/task-status';

import { compareTexts } from '../../services/compare-texts';
import { isSettled } from '../../services/task-list';

/** What is at work comes before what waits. */
const RANKS: Partial<Record<TaskStatus, number>> = {
  ANALYZING: 0,
  EXECUTING: 0,
  PLANNING: 1,
  GENERATING_TASKS: 1,
  VERIFYING: 1,
  FIXING: 2,
  PAUSED: 3,
  QUEUED: 4,
};
const LAST_RANK = 5;

const rankOf = ({ status }: Task): number => RANKS[status] ?? LAST_RANK;

/** A project holds its tasks back until it is built. */
const isParkedDraft = ({ status, projectId }: Task): boolean =>
  status === 'CREATED' && Boolean(projectId);

/** The tasks that run or will soon, the most important first. */
export function activeTasks(tasks: readonly Task[]): Task[] {
  return tasks
    .filter((task) => !isSettled(task) && !isParkedDraft(task))
    .sort(
      (one, other) =>
        rankOf(one) - rankOf(other) || compareTexts(other.updatedAt ?? '', one.updatedAt ?? ''),
    );
}
