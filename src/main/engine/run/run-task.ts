import { IPC_EVENTS } from '#shared/channels';
import type { Task } from '#shared/records/task';
import type { TaskStatus } from '#shared/task-status';

import { eventBus } from '../../core/event-bus';
import { type TaskPatch, taskRepo } from '../../database/repos/task-repo';
import type { LiveRun } from './live-run';

export const ENDED: ReadonlySet<TaskStatus> = new Set([
  'COMPLETED',
  'FAILED',
  'CANCELLED',
  'BLOCKED',
]);

/** The task of a run: the one way in which the run changes its record. */
export class RunTask {
  /** As the run last wrote it. Steps hold this very object. */
  readonly task: Task;
  readonly #live: LiveRun;

  constructor(task: Task, live: LiveRun) {
    this.task = { ...task };
    this.#live = live;
  }

  transition(status: TaskStatus, patch: Omit<TaskPatch, 'status'> = {}): void {
    // Somebody may pause the run while it is still prepared.
    const isHeld = this.#live.isPaused && !ENDED.has(status);
    this.#write({ ...patch, status: isHeld ? 'PAUSED' : status });
  }

  /** What is done is done, even while the application quits. */
  complete(patch: Omit<TaskPatch, 'status'>): void {
    this.#store({ ...patch, status: 'COMPLETED' });
  }

  /** The one line that the task shows while it waits. What comes after its end is too late. */
  setMessage(errorMessage: string | null): void {
    if (ENDED.has(this.task.status)) return;
    if (errorMessage !== this.task.errorMessage) this.#write({ errorMessage });
  }

  #write(patch: TaskPatch): void {
    // Another run has the task, or will have it. What this one still has to say is no longer true.
    if (!this.#live.isSuperseded) this.#store(patch);
  }

  #store(patch: TaskPatch): void {
    const stored = taskRepo.update(this.task.id, patch);
    if (!stored) return;
    Object.assign(this.task, stored);
    eventBus.publish(IPC_EVENTS.taskUpdated, stored);
  }
}
