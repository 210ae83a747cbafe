import { isCronExpression } from '#shared/cron-expression';
import type { Schedule } from '#shared/records/schedule';

import { safeParse } from '../database/client';
import { scheduleRepo } from '../database/repos/schedule-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import { assertCanRun } from '../task-commands/workflow-to-run';

// What a schedule needs before it may be stored. Each check fails with a sentence for the user.

export function assertCronExpression(expression: string): void {
  if (!isCronExpression(expression)) throw new Error(`Invalid cron expression: ${expression}`);
}

/** The computer's own time zone. */
export const localTimezone = (): string =>
  new Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC';

export function assertTimezone(timeZone: string): void {
  try {
    new Intl.DateTimeFormat('en-US', { timeZone }).format();
  } catch {
    throw new Error(`Invalid timezone: ${timeZone}`);
  }
}

/** No two schedules start at the same times. `own` is the schedule that is being changed. */
export function assertFreePeriod(
  { cronExpression, timezone }: Pick<Schedule, 'cronExpression' | 'timezone'>,
  own?: string,
): void {
  const taken = scheduleRepo
    .list()
    .find(
      (other) =>
        other.id !== own && other.cronExpression === cronExpression && other.timezone === timezone,
    );
  if (!taken) return;
  throw new Error(
    `A scheduled task ("${taken.name}") already runs on this period. Please choose a different time.`,
  );
}

/** A paused schedule may wait for a workflow that cannot run yet. */
export function assertWorkflowRunnable(workflowId: string, enabled: boolean): void {
  const workflow = workflowRepo.get(workflowId);
  if (!workflow) throw new Error(`Workflow not found: ${workflowId}`);
  if (!enabled) return;
  if (isDisabled(workflow.jsonContent)) {
    throw new Error(
      `Workflow is disabled: ${workflowId}. Disable this schedule or choose an enabled workflow.`,
    );
  }
  assertCanRun(workflow.jsonContent);
}

function isDisabled(definition: string): boolean {
  return safeParse<{ enabled?: boolean } | null>(definition, null)?.enabled === false;
}
