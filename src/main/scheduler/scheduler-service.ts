import { isCronExpression, nextTime, runAtTimes } from '#shared/cron-expression';
import type { Schedule } from '#shared/records/schedule';

import { recordAudit } from '../audit/audit';
import { Id } from '../core/ids';
import { createLogger } from '../core/logger';
import {
  type NewSchedule,
  type SchedulePatch,
  scheduleRepo,
} from '../database/repos/schedule-repo';
import { notificationService } from '../notifications/notification-service';
import {
  assertCronExpression,
  assertFreePeriod,
  assertTimezone,
  assertWorkflowRunnable,
  localTimezone,
} from './schedule-checks';
import { startScheduledTask } from './start-scheduled-task';

/** A schedule to be stored. Without a time zone it follows the computer's. */
type ScheduleInput = Omit<NewSchedule, 'id' | 'timezone' | 'enabled'> &
  Partial<Pick<NewSchedule, 'timezone' | 'enabled'>>;

const log = createLogger('scheduler');

/** The jobs that wait for their next time, by the id of their schedule. */
const jobs = new Map<string, { stop(): void }>();

/** Starts workflows at set times, as long as Orvane runs. Times that it missed are not made up for. */
export const schedulerService = {
  /** Each with the time of its next run, unless it is paused. */
  list: (): Schedule[] =>
    scheduleRepo.list().map((schedule) => {
      const { enabled, cronExpression, timezone } = schedule;
      const next = enabled ? nextTime(cronExpression, timezone) : undefined;
      return { ...schedule, nextExecution: next?.toISOString() ?? null };
    }),

  create(input: ScheduleInput): Schedule {
    const { enabled = true, timezone = localTimezone() } = input;
    assertCronExpression(input.cronExpression);
    assertWorkflowRunnable(input.workflowId, enabled);
    assertTimezone(timezone);
    assertFreePeriod({ ...input, timezone });
    const schedule = scheduleRepo.create({ ...input, id: Id.schedule(), enabled, timezone });
    recordAudit({
      action: 'Schedule Added',
      newValue: { id: schedule.id, name: schedule.name },
    });
    rearm(schedule);
    return schedule;
  },

  /** Null when there is no such schedule. */
  update(id: string, patch: SchedulePatch): Schedule | null {
    if (patch.cronExpression !== undefined) assertCronExpression(patch.cronExpression);
    const stored = scheduleRepo.get(id);
    if (!stored) return null;
    const { cronExpression, timezone, workflowId, enabled } = { ...stored, ...patch };
    assertTimezone(timezone);
    assertFreePeriod({ cronExpression, timezone }, id);
    assertWorkflowRunnable(workflowId, enabled);
    return save(id, patch, 'Schedule Updated');
  },

  setEnabled(id: string, enabled: boolean): Schedule | null {
    const stored = scheduleRepo.get(id);
    if (!stored) return null;
    if (enabled) assertWorkflowRunnable(stored.workflowId, enabled);
    return save(id, { enabled }, enabled ? 'Schedule Enabled' : 'Schedule Disabled');
  },

  /** The tasks that it started stay. */
  remove(id: string): void {
    disarm(id);
    scheduleRepo.remove(id);
    recordAudit({ action: 'Schedule Removed', oldValue: { id } });
  },

  /** Starts a run at once, even of a paused schedule, and beside a run that still goes on. */
  runNow(id: string): { taskId: string } {
    if (!scheduleRepo.get(id)) throw new Error(`Schedule not found: ${id}`);
    const task = trigger(id, true);
    if (!task) throw new Error('Schedule triggered but no task was created.');
    return { taskId: task.id };
  },

  /** Waits for the next time of every schedule that is not paused. */
  recover(): void {
    schedulerService.stop();
    for (const schedule of scheduleRepo.listEnabled()) {
      if (isMissed(schedule)) pauseMissed(schedule);
      else rearm(schedule);
    }
    log.info('Scheduler recovered', { jobs: jobs.size });
  },

  stop(): void {
    [...jobs.keys()].forEach(disarm);
  },
};

/** A schedule for one time has no other: the next that its expression names is a year later. */
function isMissed({ scheduleType, cronExpression, timezone, updatedAt }: Schedule): boolean {
  if (scheduleType !== 'ONE_TIME') return false;
  const due = nextTime(cronExpression, timezone, new Date(updatedAt));
  return due !== undefined && due.getTime() <= Date.now();
}

function pauseMissed({ id, name }: Schedule): void {
  save(id, { enabled: false }, 'Schedule Disabled');
  log.warn('A schedule for one time was missed', { id, name });
  void notificationService.dispatch(['desktop'], {
    title: 'Schedule missed',
    body: `"${name}" was due while Orvane was closed, and is off now. Run it by hand, or set another time.`,
    level: 'warning',
  });
}

function save(id: string, patch: SchedulePatch, action: string): Schedule | null {
  const schedule = scheduleRepo.update(id, patch);
  if (!schedule) return null;
  recordAudit({ action, newValue: { id } });
  rearm(schedule);
  return schedule;
}

/** The job knows its schedule by id alone: each start reads it anew. */
function rearm({ id, enabled, cronExpression, timezone }: Schedule): void {
  disarm(id);
  if (!enabled) return;
  if (!isCronExpression(cronExpression)) {
    log.warn('Skipping invalid schedule', { id, cronExpression });
    return;
  }
  const tellFailure = (error: unknown) =>
    log.error('Schedule trigger failed', { scheduleId: id, error });
  jobs.set(
    id,
    runAtTimes(cronExpression, timezone, () => void trigger(id), tellFailure),
  );
  log.info('Schedule armed', { id, cronExpression, timezone });
}

function disarm(id: string): void {
  jobs.get(id)?.stop();
  jobs.delete(id);
}

/** One-time schedules pause after their first run. */
function trigger(id: string, manual = false) {
  const schedule = scheduleRepo.get(id);
  if (!schedule || (!schedule.enabled && !manual)) return undefined;
  const task = startScheduledTask(schedule, manual);
  if (task && schedule.enabled && schedule.scheduleType === 'ONE_TIME') {
    schedulerService.setEnabled(id, false);
  }
  return task;
}
