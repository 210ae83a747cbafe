/*
 * Sums up the runs of a workflow in one line.
 */
import { statusText } from '../../../kit/badge/status-text';
import { momentText } from '../../../kit/time/moment-text';
import type { WorkflowRuns } from '../../../services/workflow-store';

/** "3 runs, last on Mar 5, 2027, completed" */
export function runSummary({ runCount, lastRunAt, lastStatus }: WorkflowRuns): string {
  if (runCount === 0) return 'None yet';
  const day = momentText(lastRunAt, 'day');
  // Missing parts are falsy and get filtered out, commas included: one run without a date gives "1
  // run, completed".
  return [
    `${runCount} ${runCount === 1 ? 'run' : 'runs'}`,
    day && `last on ${day}`,
    lastStatus && statusText(lastStatus).toLowerCase(),
  ]
    .filter(Boolean)
    .join(', ');
}
