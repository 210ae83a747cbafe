import { IPC_EVENTS } from '#shared/channels';

import { eventBus } from '../core/event-bus';
import { createLogger } from '../core/logger';
import { type TaskPatch, taskRepo } from '../database/repos/task-repo';
import { isWaitingForApproval } from '../human-work/approval-gate';
import type { RunPlace } from '../human-work/run-pace';
import { LiveRun } from './run/live-run';
import { WorkflowRun } from './run/workflow-run';

const log = createLogger('engine');

/** The runs that are going on, by task. */
const runs = new Map<string, LiveRun>();

/** Runs the workflows of tasks. Only the task queue calls it. */
export const workflowEngine = {
  /**
   * Runs a task until it has an end status. The run counts as going on before this first waits, and
   * fails only when it could not begin or its end could not be written. It gives its place back while
   * it waits for people.
   */
  async run(taskId: string, place?: (signal: AbortSignal) => RunPlace): Promise<void> {
    if (runs.has(taskId)) {
      log.warn('Task is already running; ignoring duplicate run request', { taskId });
      return;
    }
    const task = taskRepo.get(taskId);
    if (!task) throw new Error(`Task not found: ${taskId}`);
    const live = new LiveRun(place);
    runs.set(taskId, live);
    const unfollow = live.pace.follow(taskId);
    try {
      await new WorkflowRun(task, live).run();
    } finally {
      live.resume();
      unfollow();
      runs.delete(taskId);
    }
  },

  isRunning: (taskId: string): boolean => runs.has(taskId),

  /** Holds the run before its next step. False when there is nothing to hold. */
  pause(taskId: string): boolean {
    const live = runs.get(taskId);
    if (!live || live.isCancelled) return false;
    live.pause();
    publishUpdate(taskId, { status: 'PAUSED', isHeld: true });
    log.info('Task paused by user', { taskId });
    return true;
  },

  /** Answers whether the task runs. One that waits for an approval goes on when it is answered. */
  resume(taskId: string): boolean {
    const live = runs.get(taskId);
    if (!live) return false;
    live.resume();
    if (!live.isCancelled && !live.signal.aborted) {
      const isPaused = taskRepo.get(taskId)?.status === 'PAUSED';
      const goesOn = isPaused && !isWaitingForApproval(taskId);
      publishUpdate(taskId, { isHeld: false, ...(goesOn && { status: 'EXECUTING' }) });
      log.info('Task resumed by user', { taskId });
    }
    return true;
  },

  /** Asks the run to stop. It ends as soon as its steps let it. */
  cancel(taskId: string): void {
    runs.get(taskId)?.cancel();
  },

  /** Takes the task away from a run that is stopping, so that the next run's state is kept. */
  supersede(taskId: string): void {
    runs.get(taskId)?.supersede();
  },

  /** Leaves all tasks as they are now: the next start takes them up again. */
  leaveAll(): void {
    for (const live of runs.values()) {
      if (live.isCancelled) continue;
      live.supersede();
      // A step that began now would break off, and one for failures would tell of nothing but the end.
      live.pause();
    }
  },
};

function publishUpdate(taskId: string, patch: TaskPatch): void {
  const stored = taskRepo.update(taskId, patch);
  if (stored) eventBus.publish(IPC_EVENTS.taskUpdated, stored);
}
