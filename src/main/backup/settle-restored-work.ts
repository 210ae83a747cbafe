import { nextTime } from '#shared/cron-expression';
import { ACTIVE_TASK_STATUSES } from '#shared/task-status';

import { createLogger } from '../core/logger';
import { now } from '../database/client';
import { emailTriggerRepo, NO_BASELINE } from '../database/repos/email-trigger-repo';
import { projectRepo } from '../database/repos/project-repo';
import { scheduleRepo } from '../database/repos/schedule-repo';
import { settingsRepo } from '../database/repos/settings-repo';
import { taskRepo } from '../database/repos/task-repo';
import { taskStepRepo } from '../database/repos/task-step-repo';
import { interruptedState } from '../engine/run/run-checkpoint';
import { MAX_DELIVERIES, webhookDeliveryStore } from '../webhook/deliveries/webhook-delivery-store';

const log = createLogger('backup');

/** The setting that a database has until its work is settled: when its backup was made. */
export const RESTORED_MARK = 'backup.restored';

/**
 * What a restored database would do a second time: it stands where it stood when the backup was made,
 * and the world has gone on. Whatever takes up work at a start has its line here.
 */
const UNFINISHED: readonly (readonly [what: string, settle: (madeAt: Date) => void])[] = [
  ['tasks', endTasks],
  ['project builds', pauseBuilds],
  ['schedules', pausePastSchedules],
  ['failed deliveries', doubtFailedDeliveries],
  ['mailboxes', forgetMailboxes],
  // Only the user makes this computer public again: the tunnel may have been stopped since.
  ['public tunnel', () => settingsRepo.set('webhook.tunnelEnabled', 'false')],
  // Compared with the copies of then, everything that changed since would seem to be deleted.
  ['sync', () => settingsRepo.remove('sync.collectionState.v1')],
];

/** Called when the database is open, before anything in it goes on. */
export function settleRestoredWork(): void {
  const madeAt = settingsRepo.get(RESTORED_MARK);
  if (madeAt === undefined) return;
  log.info('A backup took the place of the database', { madeAt });
  let settled = true;
  for (const [what, settle] of UNFINISHED) {
    try {
      settle(new Date(madeAt));
    } catch (error) {
      settled = false;
      log.error('Work of a restored database may be repeated', { what, error });
    }
  }
  if (settled) settingsRepo.remove(RESTORED_MARK);
}

/** The user can go on with them after the last step that was done. */
function endTasks(): void {
  for (const { id } of taskRepo.listByStatuses(['QUEUED', ...ACTIVE_TASK_STATUSES])) {
    taskStepRepo.cancelRunning(id);
    taskRepo.update(id, {
      status: 'FAILED',
      completedAt: now(),
      isHeld: false,
      executionState: interruptedState(id),
      errorMessage:
        'Interrupted: this task was at work when the backup was made that you restored. It may have ended since, so look at what it did before you run it again.',
    });
  }
}

/** Their folders have gone on without the database: the specs that were at work begin anew. */
function pauseBuilds(): void {
  for (const { id, status } of projectRepo.list()) {
    if (status !== 'queued' && status !== 'running') continue;
    projectRepo.update(id, {
      status: 'paused',
      statusReason: 'interrupted',
      statusDetail:
        'This project was being built when the backup was made that you restored. Its folder may hold newer work, so look at it before you resume.',
    });
  }
}

/** A schedule for one time has no other: the next that its expression names is a year later. */
function pausePastSchedules(madeAt: Date): void {
  for (const { id, scheduleType, cronExpression, timezone } of scheduleRepo.listEnabled()) {
    const due = nextTime(cronExpression, timezone, madeAt);
    const isPast = due && due.getTime() <= Date.now();
    if (scheduleType === 'ONE_TIME' && isPast) scheduleRepo.update(id, { enabled: false });
  }
}

/** Whoever tries one again should know that it may have been done since. */
function doubtFailedDeliveries(): void {
  for (const { id, status, reason } of webhookDeliveryStore.list(undefined, MAX_DELIVERIES)) {
    if (status !== 'dead-letter') continue;
    webhookDeliveryStore.update(id, {
      reason: `It may have been tried again since the backup was made that you restored. ${reason ?? ''}`,
    });
  }
}

/** The messages that came since have started their tasks. The next poll notes where a folder stands. */
function forgetMailboxes(): void {
  for (const { id } of emailTriggerRepo.list()) emailTriggerRepo.setState(id, NO_BASELINE);
}
