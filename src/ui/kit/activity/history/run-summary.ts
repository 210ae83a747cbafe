import type { TaskStatus } from '#shared/task-status';
import { counted } from '#shared/text/counted';

import { statusText } from '../../badge/status-text';
import { momentText } from '../../time/moment-text';

/** How often a workflow or an app ran, and how it went at last. */
export interface RunStats {
  readonly runCount: number;
  readonly lastRunAt: string | null;
  readonly lastStatus: TaskStatus | null;
}

/** "3 runs, last on Mar 5, 2027, completed" */
export function runSummary({ runCount, lastRunAt, lastStatus }: RunStats): string {
  if (runCount === 0) return 'None yet';
  const day = momentText(lastRunAt, 'day');
  return [
    counted(runCount, 'run'),
    day && `last on ${day}`,
    lastStatus && statusText(lastStatus).toLowerCase(),
  ]
    .filter(Boolean)
    .join(', ');
}
