import { Service, inject } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ModelBuildRecord } from '#shared/records/agent-run';

import { IpcClient } from './ipc-client';
import { LoadedValue } from './loaded-value';

/** What each model did in the project builds on this machine. Pickers rank agents by it. */
@Service()
export class BuildHistoryStore {
  private readonly ipc = inject(IpcClient);
  private readonly records = new LoadedValue<readonly ModelBuildRecord[] | null>(null);

  /** Null until it is loaded. */
  readonly history = this.records.value;

  async load(): Promise<void> {
    await this.records.load(() => this.ipc.invoke(IPC.project.observabilityModelHistory));
  }
}
