import type { TaskStepRecord } from '#shared/records/task';

import { stepDuration } from '../durations';

type Times = Pick<TaskStepRecord, 'startedAt' | 'completedAt'>;

const timeOfDay = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit' });

/** In milliseconds. A step that runs counts up to now. */
export function stepDurationMs({ startedAt, completedAt }: Times): number {
  if (!startedAt) return 0;
  const end = completedAt ? Date.parse(completedAt) : Date.now();
  return Math.max(0, end - Date.parse(startedAt));
}

export function durationText(step: Times): string {
  return step.startedAt ? stepDuration(stepDurationMs(step)) : '';
}

/** The step's part of the whole run. Short ones count as 3, to be seen at all. */
export function percentOf(step: Times, totalMs: number): number {
  if (totalMs <= 0) return 0;
  return Math.min(100, Math.max(3, Math.round((stepDurationMs(step) / totalMs) * 100)));
}

export function stepTime({ startedAt, completedAt }: Times): string {
  const time = Date.parse(startedAt || completedAt || '');
  return Number.isNaN(time) ? '' : timeOfDay.format(time);
}
