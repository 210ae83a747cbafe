import { taskRepo } from '../database/repos/task-repo';
import { standIn } from '../standin';

/** Decides when a task runs. Whoever wants a task to run stores it and puts it on the queue. */
export interface TaskQueue {
  /** Marks the task as queued, whatever its state was, and starts it as soon as it can run. */
  enqueue(taskId: string): void;
  /** Puts back what an earlier process left unfinished. Called once at start. */
  recover(): void;
  /** A task that runs ends at its next chance; one that waits is cancelled at once. */
  cancel(taskId: string): void;
  /** Marks the task as cancelled at once, even while its run still unwinds. */
  forceStop(taskId: string): void;
  /** Takes effect before the next step. */
  pause(taskId: string): void;
  resume(taskId: string): void;
  /**
   * Whether a run of the task is still going, which a force stop only ends in time. Until then the
   * task cannot be retried or continued.
   */
  isRunning(taskId: string): boolean;
  /** How many tasks wait. */
  readonly size: number;
}

export const taskQueue = standIn('The task queue', (missing): TaskQueue => ({
  enqueue: missing,
  recover() {},
  cancel: missing,
  forceStop: missing,
  pause: missing,
  resume: missing,
  isRunning: () => false,
  get size() {
    return taskRepo.countByStatus(['QUEUED']);
  },
}));
