import { Service, inject } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type { SyncStatus } from '#shared/channels/sync';

import { IpcClient } from './ipc-client';
import { LoadedValue } from './loaded-value';

/** How the user's work keeps in step with their other computers. */
@Service()
export class SyncStatusService {
  private readonly ipc = inject(IpcClient);
  private readonly latest = new LoadedValue<SyncStatus | undefined>(undefined);

  /** Undefined until it is known. */
  readonly status = this.latest.value;

  constructor() {
    this.ipc.on(IPC_EVENTS.syncStatusChanged, this.set);
    // Without an answer, the next event tells.
    this.latest.load(() => this.ipc.invoke(IPC.sync.status)).catch(() => undefined);
  }

  /** What a command has answered. */
  readonly set = (status: SyncStatus): void => this.latest.change(() => status);
}
