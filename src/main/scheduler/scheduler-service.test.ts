/*
 * Drives the scheduler with a fake clock and a temporary database, and checks which runs it
 * starts, skips or refuses. Nothing executes the tasks: the queue is replaced, so a run stays
 * QUEUED until a test writes another status, which decides whether the next start is held back.
 * Runs are read back from the stored tasks by their source. The clock begins half a minute past
 * noon UTC, so a step of one minute crosses exactly one minute mark.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import type { TaskStatus } from '#shared/task-status';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { useTemporaryDatabase } from '../database/database.fixture';
import { auditRepo } from '../database/repos/audit-repo';
import { scheduleRepo } from '../database/repos/schedule-repo';
import { taskRepo } from '../database/repos/task-repo';
import { notificationService } from '../notifications/notification-service';
import { taskQueue } from '../engine/task-queue';
import { workflowService } from '../workflows/workflow-service';
import { schedulerService } from './scheduler-service';

useTemporaryDatabase();

const MINUTE = 60_000;
const everyMinute = {
  name: 'Report',
  workflowId: 'sample',
  scheduleType: 'CUSTOM_CRON',
  cronExpression: '* * * * *',
  timezone: 'Europe/Oslo',
} as const;
const workflow = sampleWorkflow([sampleStep('wait', 'DELAY', { duration: 1 })]);
const notified = vi.spyOn(notificationService, 'dispatch');

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2030-01-01T12:00:30Z') });
  // Forgets the calls of the test before, since some tests count notifications. The promise stands
  // in for a sent message, so no desktop notification appears.
  notified.mockReset().mockResolvedValue();
  vi.spyOn(taskQueue, 'enqueue').mockImplementation((id) => {
    taskRepo.update(id, { status: 'QUEUED' });
  });
  workflowService.create(workflow);
});
afterEach(() => {
  // The jobs live in a map of the module and would outlast the test. They are stopped while the
  // fake clock that they were set on is still in place.
  schedulerService.stop();
  vi.useRealTimers();
});

const runs = () => taskRepo.list().filter(({ source }) => source?.startsWith('scheduler:'));
/**
 * Relies on the newest run being first in the list. If an older one were closed instead, the last
 * start would stay QUEUED and hold back the next.
 */
const endNewestRun = (status: TaskStatus) => taskRepo.update(runs()[0]?.id ?? '', { status });

it('starts a task with all that the schedule says, one at a time', () => {
  const { id } = schedulerService.create({
    ...everyMinute,
    prompt: 'Write it',
    approvalMode: 'review',
    workspaceRoot: '/w/a',
  });
  vi.advanceTimersByTime(MINUTE);
  expect(runs()).toMatchObject([
    {
      name: 'Report (scheduled)',
      source: `scheduler:${id}`,
      description: `Auto-created by schedule ${id} at 2030-01-01T12:01:00.000Z`,
      prompt: 'Write it',
      input: { approvalMode: 'review' },
      workspaceRoot: '/w/a',
    },
  ]);
  // Each status is given to the newest run before the next mark. PAUSED and QUEUED hold back the
  // starts of 12:02 and 12:03, which makes the two skips in the audit; BLOCKED lets the one of
  // 12:04 through.
  for (const [status, count] of [
    ['PAUSED', 1],
    ['QUEUED', 1],
    ['BLOCKED', 2],
  ] as const) {
    endNewestRun(status);
    vi.advanceTimersByTime(MINUTE);
    expect(runs(), status).toHaveLength(count);
  }
  expect(auditRepo.list().filter(({ action }) => action === 'Schedule Skipped')).toHaveLength(2);
  // A person may start another one meanwhile.
  schedulerService.runNow(id);
  expect(runs()).toHaveLength(3);
  // The manual start counts as the last execution: it came at 12:04:30, after the timed one at
  // 12:04:00.
  const times = { lastExecution: '2030-01-01T12:04:30.000Z' };
  expect(schedulerService.list()).toMatchObject([
    { ...times, nextExecution: '2030-01-01T12:05:00.000Z' },
  ]);
  schedulerService.setEnabled(id, false);
  expect(schedulerService.list()).toMatchObject([{ ...times, nextExecution: null }]);
});

it('waits for a run that goes on while one that somebody started beside it has ended', () => {
  const { id } = schedulerService.create(everyMinute);
  vi.advanceTimersByTime(MINUTE);
  const [waiting] = runs();
  const { taskId } = schedulerService.runNow(id);
  taskRepo.update(taskId, { status: 'COMPLETED' });
  // The newest run has ended, but the older one is still QUEUED, so 12:02 is skipped. Nobody is
  // told, as that run doesn't wait for a person.
  vi.advanceTimersByTime(MINUTE);
  expect(runs()).toHaveLength(2);
  expect(notified).not.toHaveBeenCalled();
  taskRepo.update(waiting?.id ?? '', { status: 'PAUSED', isHeld: true });
  // Two starts are skipped, at 12:03 and 12:04, but the user hears of the held task once.
  vi.advanceTimersByTime(2 * MINUTE);
  expect(notified.mock.calls).toMatchObject([
    [['desktop'], { body: expect.stringContaining('"Report (scheduled)", which is paused') }],
  ]);
  taskRepo.update(waiting?.id ?? '', { status: 'COMPLETED' });
  vi.advanceTimersByTime(MINUTE);
  expect(runs()).toHaveLength(3);
});

it('follows changes, pauses, removals and restarts', () => {
  const { id } = schedulerService.create(everyMinute);
  const startsInAnHour = () => {
    const before = runs().length;
    // Each run is completed before the next minute, so that only the schedule itself limits the
    // count.
    for (let minute = 0; minute < 60; minute++) {
      vi.advanceTimersByTime(MINUTE);
      endNewestRun('COMPLETED');
    }
    return runs().length - before;
  };
  expect(startsInAnHour()).toBe(60);
  schedulerService.update(id, { cronExpression: '*/20 * * * *' });
  // From 13:00:30 the marks within an hour are 13:20, 13:40 and 14:00.
  expect(startsInAnHour()).toBe(3);
  schedulerService.setEnabled(id, false);
  // Recovering must not arm a paused schedule.
  schedulerService.recover();
  expect(startsInAnHour()).toBe(0);
  schedulerService.setEnabled(id, true);
  schedulerService.stop();
  expect(startsInAnHour()).toBe(0);
  schedulerService.recover();
  expect(startsInAnHour()).toBe(3);
  schedulerService.remove(id);
  expect(startsInAnHour()).toBe(0);
});

it('reads the times in the time zone of the schedule', () => {
  // 13:30 in Oslo is 12:30 UTC in January. After 29 minutes the clock shows 12:29:30, and one more
  // minute crosses the mark.
  schedulerService.create({ ...everyMinute, cronExpression: '30 13 * * *' });
  vi.advanceTimersByTime(29 * MINUTE);
  expect(runs()).toHaveLength(0);
  vi.advanceTimersByTime(MINUTE);
  expect(runs()).toHaveLength(1);
});

it('pauses a one-time schedule whose time came while Orvane was closed, and says so', () => {
  const once = { ...everyMinute, scheduleType: 'ONE_TIME' } as const;
  const missed = schedulerService.create({ ...once, cronExpression: '17 13 1 1 *' });
  const ahead = schedulerService.create({ ...once, cronExpression: '17 13 3 1 *' });
  schedulerService.stop();
  // Moves the clock without firing timers, as if the app had been closed. The first schedule was
  // due on 1 January at 12:17 UTC, the second is due two days later. What is missed is judged from
  // the last change of the schedule; counted from now, the first would seem due next year.
  vi.setSystemTime(new Date('2030-01-02T09:00:00Z'));
  schedulerService.recover();
  const areOn = [missed, ahead].map(({ id }) => scheduleRepo.get(id)?.enabled);
  expect(areOn).toEqual([false, true]);
  expect(notified).toHaveBeenCalledOnce();
  expect(runs()).toHaveLength(0);
});

it('pauses a one-time schedule after its run', () => {
  // The expression matches every minute, so only the pause keeps it from starting again.
  const { id } = schedulerService.create({ ...everyMinute, scheduleType: 'ONE_TIME' });
  schedulerService.runNow(id);
  expect(scheduleRepo.get(id)?.enabled).toBe(false);
});

it.each([
  [{ cronExpression: 'soon' }, 'Invalid cron expression: soon'],
  [{ cronExpression: '2031-01-01T09:00' }, 'Invalid cron expression: 2031-01-01T09:00'],
  [{ timezone: 'Mars/Base' }, 'Invalid timezone: Mars/Base'],
  [{ workflowId: 'gone' }, 'Workflow not found: gone'],
  [{ workflowId: 'off' }, 'Workflow is disabled: off. Disable this schedule or choose'],
  [{ timezone: everyMinute.timezone }, 'A scheduled task ("First") already runs on this period.'],
])('refuses a schedule with %o', (fault, message) => {
  workflowService.create({ ...workflow, id: 'off', enabled: false });
  // Paused, yet it still occupies its period. It shares that with the schedules created below, so
  // the other faults must be found before the period is checked.
  schedulerService.create({ ...everyMinute, name: 'First', enabled: false });
  // Has a time zone of its own, so that an update fails by the fault alone. The last row moves it
  // to Oslo, onto the period of "First".
  const other = schedulerService.create({ ...everyMinute, timezone: 'Asia/Riyadh' });
  expect(() => schedulerService.create({ ...everyMinute, ...fault })).toThrow(message);
  expect(() => schedulerService.update(other.id, fault)).toThrow(message);
  expect(schedulerService.list()).toHaveLength(2);
});

it('tells the user when a run cannot start', () => {
  const { id } = schedulerService.create(everyMinute);
  // Disabled after the schedule was stored, so the refusal comes at the start of the run and not
  // on creation.
  workflowService.update('sample', { ...workflow, enabled: false });
  vi.advanceTimersByTime(MINUTE);
  const body = 'Schedule "Report" could not start: Workflow is disabled: sample';
  const failure = { title: 'Schedule failed', body, level: 'error' };
  expect(notified).toHaveBeenCalledWith(['desktop'], failure);
  // The time is written before the task is created, so a failed start counts as an execution too.
  expect(scheduleRepo.get(id)?.lastExecution).toBe('2030-01-01T12:01:00.000Z');
  expect(() => schedulerService.runNow(id)).toThrow('Schedule triggered but no task was created.');
});
