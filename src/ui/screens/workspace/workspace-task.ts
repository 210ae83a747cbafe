import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { Task } from '#shared/records/task';
import type { TaskStatus } from '#shared/task-status';

import { IpcClient } from '../../services/ipc-client';

/** Nothing changes the files of such a task but the user, the chat and a project build. */
const RESTING: readonly TaskStatus[] = ['BLOCKED', 'COMPLETED', 'FAILED', 'CANCELLED'];

const isRunning = (task: Task | null): boolean => task !== null && !RESTING.includes(task.status);

/** The task whose workspace is open. */
@Injectable()
export class WorkspaceTask {
  private readonly ipc = inject(IpcClient);
  private readonly owner = inject(DestroyRef);
  private readonly known = signal<Task | null>(null);

  readonly record = this.known.asReadonly();
  /** Empty until the task has loaded. */
  readonly loadedId = computed(() => this.record()?.id ?? '');
  readonly isRunning = computed(() => isRunning(this.record()));

  /** Tells of each change that a run of the task may have made files in. */
  follow(taskId: string, onWork: () => void): void {
    const stop = this.ipc.on(IPC_EVENTS.taskUpdated, (task) => {
      if (task?.id !== taskId) return;
      const wasRunning = this.isRunning();
      this.known.set(task);
      if (wasRunning || this.isRunning()) onWork();
    });
    this.owner.onDestroy(stop);
  }

  async load(taskId: string): Promise<void> {
    this.known.set(await this.ipc.invoke(IPC.task.get, { id: taskId }));
  }
}
