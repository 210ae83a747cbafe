import type { TaskStepRecord } from '#shared/records/task';

import { momentText } from '../../time/moment-text';
import { stepDuration } from '../durations';

type Times = Pick<TaskStepRecord, 'startedAt' | 'completedAt'>;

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
  return momentText(startedAt || completedAt, 'clock');
}
