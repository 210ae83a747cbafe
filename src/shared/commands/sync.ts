import { z } from 'zod';

import { IPC } from '#shared/channels';
import { answers, takes } from '#shared/commands/declare';

/** What keeps in step across the user's computers. */
export const SYNC_COLLECTION_IDS = [
  'workflows',
  'apps',
  'templates',
  'connectors',
  'knowledge',
  'projects',
  'memories',
] as const;
export type SyncCollectionId = (typeof SYNC_COLLECTION_IDS)[number];

export interface SyncStatus {
  readonly state: 'off' | 'conflict' | 'syncing' | 'offline' | 'failed' | 'pending' | 'synced';
  readonly enabled: boolean;
  readonly lastSyncedAt: string | null;
  readonly lastError: string | null;
  /** The collections that wait to be sent. */
  readonly pending: readonly string[];
  /** The collections that changed both here and elsewhere. */
  readonly conflicts: readonly string[];
}

export const syncCommands = {
  [IPC.sync.status]: answers<SyncStatus>(),
  [IPC.sync.setEnabled]: takes(() => z.object({ enabled: z.boolean() })).answers<SyncStatus>(),
  [IPC.sync.syncNow]: answers<SyncStatus>(),
  [IPC.sync.resolveConflict]: takes(() =>
    z.object({
      collection: z.enum(SYNC_COLLECTION_IDS),
      /** Which copy stays. */
      keep: z.enum(['local', 'remote']),
    }),
  ).answers<SyncStatus>(),
  [IPC.sync.forgetRemote]: answers<SyncStatus>(),
};
