import { IPC_EVENTS } from '#shared/channels';
import { messageOf } from '#shared/errors';
import { ACTIVE_TASK_STATUSES, type TaskStatus } from '#shared/task-status';
import { BROKEN_OFF } from '#shared/workflow/step-log-marks';

import { recordAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import { now } from '../database/client';
import { type TaskPatch, taskRepo } from '../database/repos/task-repo';
import { taskStepRepo } from '../database/repos/task-step-repo';
import { effectiveWorkspaceDir } from '../tasks/task-workspace';
import { lockOwner, workspaceLockService } from '../tasks/workspace-lock-service';
import { workerFleetService } from '../worker-fleet/worker-fleet-service';
import { interruptedState } from './run/run-checkpoint';
import type { RunPlace } from '../human-work/run-pace';
import { type ReadyTask, readyTasks } from './queue/ready-tasks';
import { RunPlaces } from './queue/run-places';
import { waitingReason } from './queue/waiting-reason';
import { publishStep } from './records/step-records';
import { mayHaveArrived } from './records/uncertain-requests';
import { workflowEngine } from './workflow-engine';

/** Nothing more happens to such a task unless somebody starts it again. */
const ENDED: ReadonlySet<TaskStatus> = new Set(['COMPLETED', 'FAILED', 'CANCELLED', 'BLOCKED']);

const log = createLogger('task-queue');

/**
 * The tasks that were given to the engine and whose runs are not over yet, with their folders. Those
 * that wait for people keep the folder, but not their place.
 */
const dispatched = new Map<string, string>();
const places = new RunPlaces();
/** The paused tasks of an earlier process. Their folders wait with them until the user goes on. */
const heldFolders = new Map<string, () => void>();
let isFollowing = false;
let isStopped = false;
let isDispatchPlanned = false;

/**
 * Decides when a task runs. Whoever wants a task to run stores it and puts it on the queue. The queue
 * is nothing but the tasks that are stored as QUEUED.
 */
export const taskQueue = {
  /** Marks the task as queued, whatever its state was, and starts it as soon as it can run. */
  enqueue(taskId: string): void {
    const task = taskRepo.get(taskId);
    if (!task) {
      log.warn('enqueue: task not found, skipping', { taskId });
      return;
    }
    if (workflowEngine.isRunning(taskId)) {
      if (ACTIVE_TASK_STATUSES.includes(task.status)) {
        log.warn('enqueue: task is running, skipping', { taskId });
        return;
      }
      // That run was stopped. It must not write its end over the one that begins after it.
      workflowEngine.supersede(taskId);
    }
    letGo(taskId);
    update(taskId, { status: 'QUEUED', errorMessage: null, isHeld: false });
    log.info('Task enqueued', { taskId });
    dispatch();
    tellWhatTasksWaitFor();
  },

  /** Puts back what an earlier process left unfinished. Called once at start. */
  recover(): void {
    try {
      workerFleetService.recover();
    } catch (error) {
      log.error('No task can start until the worker fleet is repaired', { error });
    }
    followWhatTasksWaitFor();
    for (const { id: taskId, status, isHeld } of taskRepo.listByStatuses(ACTIVE_TASK_STATUSES)) {
      if (dispatched.has(taskId)) continue;
      log.warn('Re-queuing interrupted task', { taskId, previousStatus: status });
      const sending = taskStepRepo.runningOnce(taskId);
      for (const id of taskStepRepo.cancelRunning(taskId)) taskStepRepo.appendLog(id, BROKEN_OFF);
      const executionState = interruptedState(taskId);
      if (sending.length > 0) endUncertain(taskId, sending, executionState);
      else if (isHeld) hold(taskId, executionState);
      else update(taskId, { status: 'QUEUED', executionState });
    }
    dispatchSoon();
  },

  /** Leaves the tasks that run to the next start, which takes them up again. */
  stop(): void {
    isStopped = true;
    workflowEngine.leaveAll();
  },

  /** A task that runs ends at its next chance; one that waits is cancelled at once. */
  cancel(taskId: string): void {
    const task = taskRepo.get(taskId);
    if (!task) return;
    workflowEngine.cancel(taskId);
    const isWaiting = task.status === 'QUEUED' || task.status === 'CREATED';
    if (isWaiting || letGo(taskId)) {
      update(taskId, { status: 'CANCELLED', completedAt: now() });
    }
    recordAudit({ action: 'Task Cancelled', newValue: { taskId } });
  },

  /** Marks the task as cancelled at once, even while its run still unwinds. */
  forceStop(taskId: string): void {
    const task = taskRepo.get(taskId);
    if (!task) return;
    workflowEngine.cancel(taskId);
    letGo(taskId);
    taskStepRepo.cancelRunning(taskId).forEach(publishStep);
    if (!ENDED.has(task.status)) {
      update(taskId, {
        status: 'CANCELLED',
        completedAt: now(),
        errorMessage: 'Task was force stopped by the user.',
      });
    }
    recordAudit({ action: 'Task Force Stopped', newValue: { taskId } });
  },

  /** Takes effect before the next step. */
  pause(taskId: string): void {
    if (workflowEngine.pause(taskId)) recordAudit({ action: 'Task Paused', newValue: { taskId } });
  },

  resume(taskId: string): void {
    const task = taskRepo.get(taskId);
    if (!task) return;
    const isRunning = workflowEngine.resume(taskId);
    if (!isRunning && task.status === 'PAUSED') taskQueue.enqueue(taskId);
    recordAudit({ action: 'Task Resumed', newValue: { taskId } });
  },

  /**
   * Whether a run of the task is still going, which a force stop only ends in time. Until then the
   * task cannot be retried or continued.
   */
  isRunning: (taskId: string): boolean => workflowEngine.isRunning(taskId),

  /** How many tasks wait. */
  get size(): number {
    return taskRepo.countByStatus(['QUEUED']);
  },
};

/** Starts what can start. Nothing else runs between two of its picks. */
function dispatch(): void {
  if (isStopped) return;
  places.letReturn();
  if (places.isFull) return;
  for (const task of readyTasks(dispatched)) {
    if (!places.take(task.id, task.capabilities)) return;
    dispatched.set(task.id, task.workspaceKey);
    void runTask(task);
    if (places.isFull) return;
  }
}

async function runTask({ id: taskId, capabilities }: ReadyTask): Promise<void> {
  log.info('Processing task', { taskId });
  const placeOf = (signal: AbortSignal): RunPlace => ({
    leave() {
      log.info('Task waits for people; others may run', { taskId });
      places.leave(taskId);
      dispatchSoon();
    },
    take() {
      dispatchSoon();
      return places.takeAgain(taskId, capabilities, signal);
    },
  });
  let error: string | null = null;
  try {
    recordAudit({ action: 'Task Started', newValue: { taskId } });
    await workflowEngine.run(taskId, placeOf);
    const task = taskRepo.get(taskId);
    if (task?.status !== 'COMPLETED') {
      error = task?.errorMessage || `Task ended with status ${task?.status ?? 'DELETED'}.`;
    }
  } catch (failure) {
    error = messageOf(failure);
    log.error('Engine threw during task run', { taskId, error });
    failUnended(taskId, error);
  }
  places.leave(taskId, error);
  dispatched.delete(taskId);
  dispatchSoon();
}

/** No task may seem to run after its run is over, unless the next start goes on with it. */
function failUnended(taskId: string, errorMessage: string): void {
  if (isStopped) return;
  try {
    const status = taskRepo.get(taskId)?.status;
    if (status === undefined || ENDED.has(status)) return;
    update(taskId, { status: 'FAILED', completedAt: now(), errorMessage });
  } catch (error) {
    log.error('Could not mark task FAILED after engine error', { taskId, error });
  }
}

/** Whether an order has arrived, only the user can find out. A retry goes on with it. */
function endUncertain(
  taskId: string,
  sending: readonly string[],
  executionState: string | undefined,
): void {
  update(taskId, {
    status: 'FAILED',
    completedAt: now(),
    isHeld: false,
    executionState,
    errorMessage: `Orvane ended while ${mayHaveArrived(sending)}`,
  });
}

/** Keeps a task paused over a restart. */
function hold(taskId: string, executionState: string | undefined): void {
  let release = () => {};
  try {
    release = workspaceLockService.acquire(
      effectiveWorkspaceDir(taskId),
      lockOwner.workflow(taskId),
    );
  } catch (error) {
    log.warn('The folder of a paused task is in use', { taskId, error });
  }
  heldFolders.set(taskId, release);
  update(taskId, { status: 'PAUSED', executionState });
}

/** Whether the task was paused by an earlier process until now. */
function letGo(taskId: string): boolean {
  heldFolders.get(taskId)?.();
  return heldFolders.delete(taskId);
}

/** Nobody reads further down the queue than this. */
const MOST_TOLD = 100;

/** Writes beside the tasks that wait what they wait for. */
function tellWhatTasksWaitFor(): void {
  for (const task of taskRepo.listQueued().slice(0, MOST_TOLD)) {
    if (dispatched.has(task.id)) continue;
    const errorMessage = waitingReason(task, dispatched, places.isFull);
    if (errorMessage !== task.errorMessage) update(task.id, { errorMessage });
  }
}

function update(taskId: string, patch: TaskPatch): void {
  const stored = taskRepo.update(taskId, patch);
  if (stored) eventBus.publish(IPC_EVENTS.taskUpdated, stored);
}

/** A task may wait for a folder, for its project or for a worker. Each of them says when it is free. */
function followWhatTasksWaitFor(): void {
  if (isFollowing) return;
  isFollowing = true;
  workspaceLockService.onRelease(dispatchSoon);
  eventBus.on(IPC_EVENTS.projectUpdated, dispatchSoon);
  eventBus.on(IPC_EVENTS.workerFleetUpdated, dispatchSoon);
}

/** Once for all that happens now. */
function dispatchSoon(): void {
  if (isDispatchPlanned) return;
  isDispatchPlanned = true;
  setImmediate(() => {
    isDispatchPlanned = false;
    try {
      dispatch();
      tellWhatTasksWaitFor();
    } catch (error) {
      log.error('Queued tasks could not be started', { error });
    }
  });
}
