import { formatDate } from '@angular/common';

import type { Task } from '#shared/records/task';

import { runDuration } from '../../kit/activity/durations';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** How long ago something was: "5 min ago", and the day once a week has passed. */
export function relativeTime(time: string | null | undefined, now: number): string {
  const at = Date.parse(time ?? '');
  if (Number.isNaN(at)) return '';
  const ago = now - at;
  if (ago < MINUTE) return 'just now';
  if (ago < HOUR) return `${Math.floor(ago / MINUTE)} min ago`;
  if (ago < DAY) return `${Math.floor(ago / HOUR)} h ago`;
  if (ago < 2 * DAY) return 'yesterday';
  if (ago < 7 * DAY) return `${Math.floor(ago / DAY)} days ago`;
  const isThisYear = new Date(at).getFullYear() === new Date(now).getFullYear();
  return formatDate(at, isThisYear ? 'MMM d' : 'MMM d, y', 'en-US');
}

/** How long a task ran, or runs by now. */
export function taskDuration({ startedAt, completedAt }: Task, now: number): string {
  const start = Date.parse(startedAt ?? '');
  if (Number.isNaN(start)) return 'not started';
  const end = Date.parse(completedAt ?? '');
  return runDuration((Number.isNaN(end) ? now : end) - start);
}
