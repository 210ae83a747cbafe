import {
  MINUTE,
  answers,
  carries,
  commandGroup,
  eventGroup,
  takes,
} from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';

export const events = eventGroup({
  /** A pass began or ended, something changed here, or the user decided something. */
  syncStatusChanged: carries<SyncStatus>(),
  /** Data of a sync collection arrived from another machine; screens reload their lists. */
  syncApplied: carries<{
    readonly collection: SyncCollectionId;
    readonly rows: number;
    /** The user restored or cleared it on this machine. */
    readonly isLocal?: true;
  }>(),
});

/** Keeping the profile's work in step across the user's computers. */
export const commands = commandGroup('sync', {
  status: {},
  setEnabled: { timeLimit: 10 * MINUTE },
  syncNow: {},
  resolveConflict: { timeLimit: 10 * MINUTE },
  forgetRemote: {},
});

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
  /** What the user chose. It says nothing while nobody is signed in. */
  readonly enabled: boolean;
  readonly lastSyncedAt: string | null;
  readonly lastError: string | null;
  /** The collections that wait to be sent. */
  readonly pending: readonly SyncCollectionId[];
  /** The collections of which the user has to choose a side: it replaces the other one. */
  readonly conflicts: readonly SyncCollectionId[];
}

export const contracts = () => ({
  status: answers<SyncStatus>(),
  setEnabled: takes(() => z.object({ enabled: z.boolean() })).answers<SyncStatus>(),
  syncNow: answers<SyncStatus>(),
  resolveConflict: takes(() =>
    z.object({
      collection: z.enum(SYNC_COLLECTION_IDS),
      /** Which copy stays. */
      keep: z.enum(['local', 'remote']),
    }),
  ).answers<SyncStatus>(),
  forgetRemote: answers<SyncStatus>(),
});
