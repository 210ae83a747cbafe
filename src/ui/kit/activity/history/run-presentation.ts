/*
 * Turns a task record into the ready texts of one history row. A run that is not settled is
 * measured up to the present, a settled one up to its last update.
 */
import type { Task } from '#shared/records/task';

import { isSettled } from '../../../services/task-list';
import { statusText } from '../../badge/status-text';
import { momentText } from '../../time/moment-text';
import { runDuration } from '../durations';

/** A run as one row. */
export interface RunRow {
  readonly id: string;
  readonly isActive: boolean;
  /** Selects the row's colours. */
  readonly status: string;
  readonly statusLabel: string;
  readonly when: string;
  readonly text: string;
  readonly duration: string;
}

export function runPresentation(run: Task): RunRow {
  const isActive = !isSettled(run);
  return {
    id: run.id,
    isActive,
    status: run.status.toLowerCase(),
    statusLabel: statusText(run.status),
    when: momentText(run.createdAt) || '—',
    text: run.errorMessage || run.name,
    duration: durationText(
      Date.parse(run.createdAt),
      isActive ? Date.now() : Date.parse(run.updatedAt),
    ),
  };
}

function durationText(start: number, end: number): string {
  // A date that cannot be parsed gives NaN, for which the comparison is false, so it ends in a
  // dash just like an end before the start.
  return end >= start ? runDuration(end - start) : '—';
}
