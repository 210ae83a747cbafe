import type { SyncStatus } from '#shared/channels/sync';

import { standIn } from '../standin';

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
