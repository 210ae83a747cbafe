import { Service, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { InputOf } from '#shared/commands/commands';
import type { AppSettings } from '#shared/settings/app-settings';

import { failureText } from './failure-text';
import { IpcClient } from './ipc-client';
import { LatestRequest } from './latest-request';

/** The settings, saved one change after the other. The newest request alone decides what shows. */
@Service()
export class SettingsStore {
  private readonly ipc = inject(IpcClient);
  private readonly requests = new LatestRequest();
  private readonly state = {
    settings: signal<AppSettings | null>(null),
    loading: signal(false),
    error: signal(''),
  };
  /** The end of the last save that was asked for. It never rejects. */
  private lastSave: Promise<unknown> = Promise.resolve();

  /** Null until they have loaded. */
  readonly settings = this.state.settings.asReadonly();
  readonly loading = this.state.loading.asReadonly();
  readonly error = this.state.error.asReadonly();

  /** Waits for every save under way, so that it never shows older settings than were asked for. */
  async load(): Promise<void> {
    const isLatest = this.begin({ loading: true });
    await this.lastSave;
    if (!isLatest()) return;
    try {
      const answer = this.ipc.invoke(IPC.settings.get);
      await this.apply(answer, isLatest, 'Could not load desktop settings.');
    } finally {
      if (isLatest()) this.state.loading.set(false);
    }
  }

  async update(patch: InputOf<typeof IPC.settings.update>): Promise<void> {
    const isLatest = this.begin({ loading: false });
    const save = this.lastSave.then(() => this.ipc.invoke(IPC.settings.update, patch));
    this.lastSave = save.catch(() => undefined);
    await this.apply(save, isLatest, 'Could not save desktop settings.');
  }

  private begin({ loading }: { loading: boolean }): () => boolean {
    this.state.loading.set(loading);
    this.state.error.set('');
    return this.requests.begin();
  }

  private async apply(
    answer: Promise<AppSettings>,
    isLatest: () => boolean,
    failure: string,
  ): Promise<void> {
    try {
      const settings = await answer;
      if (isLatest()) this.state.settings.set(settings);
    } catch (error) {
      if (isLatest()) this.state.error.set(failureText(error, failure));
      throw error;
    }
  }
}
