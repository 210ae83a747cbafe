/*
 * Keeps the questions and the long-running tasks of MCP servers for the whole window. Each list is
 * filled by its load method and then kept current from two sides: by events from the main process,
 * and by the records that answering or cancelling returns. Both go through the same merge by id,
 * so it does not matter which arrives first or whether both do. The computed views then pick and
 * order what the screen shows.
 */
import { Service, computed, inject } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { McpDurableTask, McpElicitation } from '#shared/records/mcp-server';

import { IpcClient } from '../../../../services/ipc-client';
import { LoadedValue } from '../../../../services/loaded-value';
import { ToastService } from '../../../../services/toast';

/**
 * The cut comes after sorting, so finished tasks are dropped before running ones.
 */
const MOST_TASKS = 50;

const isRunning = ({ status }: McpDurableTask) =>
  status === 'working' || status === 'input_required';

/**
 * Puts the changed record first and removes the older one with its id. The same change arriving
 * twice thus leaves one entry.
 */
const withNew =
  <Item extends { readonly id: string }>(changed: Item) =>
  (items: readonly Item[]) => [changed, ...items.filter(({ id }) => id !== changed.id)];

/** What MCP servers ask the user, and the tasks that they work on for a long time. */
@Service()
export class McpRequests {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly elicitations = new LoadedValue<readonly McpElicitation[]>([]);
  private readonly durableTasks = new LoadedValue<readonly McpDurableTask[]>([]);

  /** Those that wait for an answer. */
  readonly questions = computed(() =>
    this.elicitations.value().filter(({ status }) => status === 'pending'),
  );
  /** Those that still run come first. */
  readonly tasks = computed(() => {
    const tasks = this.durableTasks.value();
    const done = tasks.filter((task) => !isRunning(task));
    return [...tasks.filter(isRunning), ...done].slice(0, MOST_TASKS);
  });

  constructor() {
    // As long as the window is open.
    this.ipc.on(IPC_EVENTS.mcpElicitationUpdated, (changed) =>
      this.elicitations.change(withNew(changed)),
    );
    this.ipc.on(IPC_EVENTS.mcpDurableTaskUpdated, (changed) =>
      this.durableTasks.change(withNew(changed)),
    );
  }

  loadQuestions(): Promise<unknown> {
    return this.elicitations.load(() => this.ipc.invoke(IPC.mcp.elicitations));
  }

  loadTasks(): Promise<unknown> {
    return this.durableTasks.load(() => this.ipc.invoke(IPC.mcp.durableTasks));
  }

  /** Fails with what is wrong with the answer. */
  async answer(
    id: string,
    action: 'accept' | 'decline' | 'cancel',
    content?: Readonly<Record<string, unknown>>,
  ): Promise<void> {
    // Without content the key is left out altogether, while an empty object is still sent. If the
    // call fails, the list stays as it was and the question remains pending.
    const answered = await this.ipc.invoke(IPC.mcp.resolveElicitation, {
      id,
      action,
      ...(content && { content }),
    });
    this.elicitations.change(withNew(answered));
  }

  async cancelTask(id: string): Promise<void> {
    // Unlike a failed answer, a failure here ends in a toast and does not reach the caller.
    await this.toasts.orTell('Task not cancelled', async () => {
      const cancelled = await this.ipc.invoke(IPC.mcp.cancelTask, { id });
      this.durableTasks.change(withNew(cancelled));
    });
  }
}
