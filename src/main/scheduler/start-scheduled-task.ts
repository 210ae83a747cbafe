import { IPC_EVENTS } from '#shared/channels';
import { messageOf } from '#shared/errors';
import type { Schedule } from '#shared/records/schedule';
import type { Task } from '#shared/records/task';
import { triggerSource } from '#shared/task-source';
import { ACTIVE_TASK_STATUSES, type TaskStatus } from '#shared/task-status';

import { recordAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import { scheduleRepo } from '../database/repos/schedule-repo';
import { taskRepo } from '../database/repos/task-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import { RunPace } from '../human-work/run-pace';
import { notificationService } from '../notifications/notification-service';
import type { TaskSubmission } from '../task-commands/submit-task';
import { taskService } from '../task-commands/task-service';

/** A run that was blocked never goes on by itself: the next one may find what it lacked. */
const UNDER_WAY: readonly TaskStatus[] = ['CREATED', 'QUEUED', ...ACTIVE_TASK_STATUSES];

/** The runs that wait for people and hold back later ones, once the user has heard of it. */
const toldOf = new Set<string>();

const log = createLogger('scheduler');

/**
 * Starts the schedule's next run, unless the one before still goes on. It waits for nothing on the
 * way: two starts at once could otherwise both find that no run goes on. Answers the new task; the
 * user is told when there should be one and is not.
 */
export function startScheduledTask(schedule: Schedule, manual: boolean): Task | undefined {
  const { id, name, workflowId } = schedule;
  if (!workflowRepo.get(workflowId)) {
    log.error('Schedule references missing workflow', { scheduleId: id, workflowId });
    tellFailure(`Schedule "${name}" references a deleted workflow. Please update or remove it.`);
    return undefined;
  }
  if (!manual && isStillRunning(schedule)) return undefined;

  const at = new Date().toISOString();
  log.info('Schedule triggered', { scheduleId: id, name });
  scheduleRepo.update(id, { lastExecution: at });
  let task: Task;
  try {
    task = taskService.create(submissionOf(schedule, at), sourceOf(schedule));
  } catch (error) {
    log.error('Schedule trigger failed', { scheduleId: id, error });
    tellFailure(`Schedule "${name}" could not start: ${messageOf(error)}`);
    return undefined;
  }
  recordAudit({
    action: 'Schedule Triggered',
    source: 'scheduler',
    newValue: { scheduleId: id, taskId: task.id },
  });
  eventBus.publish(IPC_EVENTS.scheduleTriggered, { scheduleId: id, taskId: task.id, at });
  return task;
}

/**
 * Whether a run goes on, perhaps not the newest: people start some beside it. It leaves a trace of the
 * run that is skipped for it.
 */
function isStillRunning(schedule: Schedule): boolean {
  const task = taskRepo.latestBySource(sourceOf(schedule), UNDER_WAY);
  if (!task) return false;
  const { id, name } = schedule;
  log.warn('Schedule skipped — previous run still in progress', {
    scheduleId: id,
    name,
    taskId: task.id,
    status: task.status,
  });
  recordAudit({
    action: 'Schedule Skipped',
    source: 'scheduler',
    newValue: {
      scheduleId: id,
      reason: 'previous run still in progress',
      runningTaskId: task.id,
      status: task.status,
    },
  });
  const until = waitsFor(task);
  if (until && !toldOf.has(task.id)) {
    toldOf.add(task.id);
    void notificationService.dispatch(['desktop'], {
      title: 'Schedule is waiting for you',
      body: `"${name}" doesn't start again until you have ${until}`,
      level: 'warning',
    });
  }
  return true;
}

/** What somebody has to do before the run can end. */
function waitsFor({ id, name, isHeld }: Task): string | undefined {
  if (RunPace.of(id).isWaiting) return 'answered its last run. Open the Inbox.';
  return isHeld ? `resumed or cancelled the task "${name}", which is paused.` : undefined;
}

const sourceOf = ({ id }: Schedule) => triggerSource('scheduler', id);

function submissionOf(schedule: Schedule, at: string): TaskSubmission {
  const { id, name, workflowId, attachments, approvalMode } = schedule;
  return {
    name: `${name} (scheduled)`,
    workflowId,
    description: `Auto-created by schedule ${id} at ${at}`,
    prompt: schedule.prompt ?? undefined,
    repositoryUrl: schedule.repositoryUrl ?? undefined,
    providerId: schedule.providerId ?? undefined,
    model: schedule.model ?? undefined,
    workspaceRoot: schedule.workspaceRoot ?? undefined,
    attachments,
    input: approvalMode ? { approvalMode } : undefined,
  };
}

function tellFailure(body: string): void {
  void notificationService.dispatch(['desktop'], {
    title: 'Schedule failed',
    body,
    level: 'error',
  });
}
