import { Service, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { InputOf } from '#shared/commands/commands';
import type { Schedule } from '#shared/records/schedule';

import { IpcClient } from '../../../services/ipc-client';
import { LoadedValue } from '../../../services/loaded-value';

/** The schedules. After each change made here the list is loaded again. */
@Service()
export class ScheduleStore {
  private readonly ipc = inject(IpcClient);
  private readonly list = new LoadedValue<readonly Schedule[]>([]);

  /** Newest first. */
  readonly schedules = this.list.value;
  /** During the first load only, so that later ones do not flicker. */
  readonly loading = computed(() => this.list.loading() && !this.list.loaded());

  /** Whether the first load has ended, in whatever way. */
  readonly settled = signal(false);

  async load(): Promise<void> {
    try {
      await this.list.load(() => this.ipc.invoke(IPC.scheduler.list));
    } finally {
      this.settled.set(true);
    }
  }

  async create(input: InputOf<'scheduler:create'>): Promise<Schedule> {
    const schedule = await this.ipc.invoke(IPC.scheduler.create, input);
    // It is there, whatever becomes of the list: nobody may take it for one to create again.
    await this.load().catch(() => this.list.change((known) => [schedule, ...known]));
    return schedule;
  }

  async update(id: string, patch: InputOf<'scheduler:update'>['patch']): Promise<void> {
    await this.ipc.invoke(IPC.scheduler.update, { id, patch });
    await this.load();
  }

  async setEnabled(id: string, enabled: boolean): Promise<void> {
    await this.ipc.invoke(enabled ? IPC.scheduler.enable : IPC.scheduler.disable, { id });
    await this.load();
  }

  async remove(id: string): Promise<void> {
    await this.ipc.invoke(IPC.scheduler.delete, { id });
    await this.load();
  }

  /** Starts a run at once, whose task the answer names. */
  runNow(id: string): Promise<{ readonly taskId: string }> {
    return this.ipc.invoke(IPC.scheduler.runNow, { id });
  }
}
