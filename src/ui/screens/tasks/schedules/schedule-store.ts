import { Service, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { InputOf } from '#shared/commands/commands';
import type { Schedule } from '#shared/records/schedule';

import { IpcClient } from '../../../services/ipc-client';
import { LatestRequest } from '../../../services/latest-request';

/** The schedules. After each change made here the list is loaded again. */
@Service()
export class ScheduleStore {
  private readonly ipc = inject(IpcClient);
  private readonly loadRequest = new LatestRequest();
  private readonly state = {
    schedules: signal<readonly Schedule[]>([]),
    loading: signal(false),
  };
  private loaded = false;

  /** Newest first. */
  readonly schedules = this.state.schedules.asReadonly();
  /** During the first load only, so that later ones do not flicker. */
  readonly loading = this.state.loading.asReadonly();

  async load(): Promise<void> {
    const isLatest = this.loadRequest.begin();
    if (!this.loaded) this.state.loading.set(true);
    try {
      const schedules = await this.ipc.invoke(IPC.scheduler.list);
      if (!isLatest()) return;
      this.state.schedules.set(schedules);
      this.loaded = true;
    } finally {
      if (isLatest()) this.state.loading.set(false);
    }
  }

  async create(input: InputOf<'scheduler:create'>): Promise<Schedule> {
    const schedule = await this.ipc.invoke(IPC.scheduler.create, input);
    await this.load();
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
