/*
 * Answers the sync channels from the auto-sync service. A request to sync now marks everything
 * dirty and answers with the status of that moment.
 */
import * as channels from '#shared/channels/sync';

import { autoSyncService } from '../../sync/auto-sync-service';
import { routesFor } from '../handle';

export const syncRoutes = routesFor(channels, {
  status: () => autoSyncService.status(),
  setEnabled: ({ enabled }) => autoSyncService.setEnabled(enabled),
  syncNow: () => {
    autoSyncService.markAllDirty();
    return autoSyncService.status();
  },
  resolveConflict: ({ collection, keep }) => autoSyncService.resolveConflict(collection, keep),
  forgetRemote: () => autoSyncService.forgetRemote(),
});
