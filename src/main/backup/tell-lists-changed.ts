import { IPC_EVENTS } from '#shared/channels';
import type { SyncCollectionId } from '#shared/channels/sync';

import { eventBus } from '../core/event-bus';

/** Screens read their lists anew, as when records arrive from another computer. */
export function tellListsChanged(rows: Partial<Readonly<Record<SyncCollectionId, number>>>): void {
  for (const collection of Object.keys(rows) as SyncCollectionId[]) {
    eventBus.publish(IPC_EVENTS.syncApplied, {
      collection,
      rows: rows[collection] ?? 0,
      isLocal: true,
    });
  }
}
