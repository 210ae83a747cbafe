import { standIn } from '../standin';

export interface SyncStatus {
  readonly state: 'off' | 'conflict' | 'syncing' | 'offline' | 'failed' | 'pending' | 'synced';
  readonly enabled: boolean;
  readonly lastSyncedAt: string | null;
  readonly lastError: string | null;
  /** Ids of the collections that wait, and of those in conflict. */
  readonly pending: string[];
  readonly conflicts: string[];
}

const off: SyncStatus = {
  state: 'off',
  enabled: false,
  lastSyncedAt: null,
  lastError: null,
  pending: [],
  conflicts: [],
};

export const autoSyncService = standIn('Auto Sync', (missing) => ({
  start(): void {},
  stop(): void {},
  status: (): SyncStatus => off,
  setEnabled: (_enabled: boolean): SyncStatus => missing(),
  markAllDirty: (): void => missing(),
  resolveConflict: async (_collection: string, _keep: 'local' | 'remote'): Promise<SyncStatus> =>
    missing(),
  forgetRemote: async (): Promise<SyncStatus> => missing(),
}));
