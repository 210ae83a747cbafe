import { Service, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { HumanWorkItemView } from '#shared/records/human-work';
import type { Task } from '#shared/records/task';

import { IpcClient } from '../../../services/ipc-client';
import { LoadedValue } from '../../../services/loaded-value';
import { TaskStore } from '../../../services/task-store';

type Tasks = ReadonlyMap<string, Task | null>;

/** The runs that chats began, and the decisions that they wait or waited for. */
@Service()
export class ChatRuns {
  private readonly ipc = inject(IpcClient);
  private readonly store = inject(TaskStore);
  /** The list of all tasks leaves out earlier runs of an app. Null stands for one that is gone. */
  private readonly tasks = signal<Tasks>(new Map());
  private readonly work = new LoadedValue<readonly HumanWorkItemView[]>([]);

  constructor() {
    this.ipc.on(IPC_EVENTS.taskUpdated, (task) => {
      if (task && this.tasks().has(task.id)) this.put(task.id, task);
    });
    this.ipc.on(IPC_EVENTS.taskDeleted, (deleted) => {
      if (deleted && this.tasks().has(deleted.id)) this.put(deleted.id, null);
    });
    const events = [
      IPC_EVENTS.humanWorkUpdated,
      IPC_EVENTS.workflowApprovalRequest,
      IPC_EVENTS.workflowApprovalResolved,
    ];
    for (const event of events) {
      this.ipc.on(event, () => this.work.reload(() => this.loadDecisions()));
    }
  }

  /** Nothing until it is known, and null for a run that was deleted. */
  find(id: string | null | undefined): Task | null | undefined {
    return this.tasks().get(id ?? '');
  }

  /** Oldest first. */
  decisionsOf(id: string): readonly HumanWorkItemView[] {
    return this.work
      .value()
      .filter(({ taskId }) => taskId === id)
      .sort((one, other) => one.createdAt.localeCompare(other.createdAt));
  }

  /** Never fails: events bring what is missing. */
  async follow(id: string): Promise<void> {
    if (this.tasks().has(id)) return;
    const [task] = await Promise.allSettled([
      this.ipc.invoke(IPC.task.get, { id }),
      this.store.loadSteps(id),
      this.store.syncPendingApprovals(),
      this.work.loaded() ? undefined : this.loadDecisions(),
    ]);
    if (task.status === 'fulfilled' && !this.tasks().has(id)) this.put(id, task.value);
  }

  async loadDecisions(): Promise<void> {
    await this.work.load(() => this.ipc.invoke(IPC.humanWork.list));
  }

  private put(id: string, task: Task | null): void {
    this.tasks.update((tasks) => new Map(tasks).set(id, task));
  }
}
