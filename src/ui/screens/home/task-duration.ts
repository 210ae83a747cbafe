import type { Task } from '#shared/records/task';

import { runDuration } from '../../kit/activity/durations';

/** How long a task ran, or runs by now. */
export function taskDuration({ startedAt, completedAt }: Task, now: number): string {
  const start = Date.parse(startedAt ?? '');
  if (Number.isNaN(start)) return 'not started';
  const end = Date.parse(completedAt ?? '');
  return runDuration((Number.isNaN(end) ? now : end) - start);
}
