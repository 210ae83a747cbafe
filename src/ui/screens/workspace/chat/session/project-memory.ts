/*
 * Keeps the agent's notes on a project in a signal and changes them through the task store. Both
 * save and delete go through one helper that makes the change and then reads the whole list again,
 * so the signal shows what the store answers rather than a local guess.
 */
import { inject, signal } from '@angular/core';

import type { VibeMemory } from '#shared/records/chat-coding';

import { TaskStore } from '../../../../services/task-store';
import { ToastService } from '../../../../services/toast';
import type { MemoryDraft } from '../vibe-chat';

/** What the agent knows of the project from earlier work. */
export class ProjectMemory {
  private readonly tasks = inject(TaskStore);
  private readonly toasts = inject(ToastService);
  readonly notes = signal<readonly VibeMemory[]>([]);

  async load(taskId: string): Promise<void> {
    // An empty id leaves the notes as they are.
    if (taskId) this.notes.set(await this.tasks.vibeMemory(taskId));
  }

  save(taskId: string, note: MemoryDraft): Promise<void> {
    return this.change(taskId, 'Note Not Saved', () => this.tasks.vibeMemoryUpdate(taskId, note));
  }

  delete(taskId: string, id: string): Promise<void> {
    return this.change(taskId, 'Note Not Deleted', () => this.tasks.vibeMemoryDelete(id, taskId));
  }

  private async change(
    taskId: string,
    failed: string,
    change: () => Promise<unknown>,
  ): Promise<void> {
    await this.toasts.orTell(failed, async () => {
      // When the change rejects, the reload is skipped and the old notes stay.
      await change();
      await this.load(taskId);
    });
  }
}
