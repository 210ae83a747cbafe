import { type DestroyRef, Service, inject } from '@angular/core';

import { IPC_EVENTS } from '#shared/channels';
import type { SyncCollectionId } from '#shared/channels/sync';

import { IpcClient } from './ipc-client';

/** Keeps screens in step with what arrives from the user's other computers. */
@Service()
export class SyncRefreshService {
  private readonly ipc = inject(IpcClient);

  /** Calls `reload` whenever one of the collections arrived, until the owner is destroyed. */
  whenApplied(
    collections: readonly SyncCollectionId[],
    reload: () => void,
    owner: DestroyRef,
  ): void {
    const stop = this.ipc.on(IPC_EVENTS.syncApplied, (news) => {
      if (collections.includes(news?.collection)) reload();
    });
    owner.onDestroy(stop);
  }
}
