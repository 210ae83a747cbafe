/*
 * Connects the channels for settings, sync and the clearing of user data to their services. Apart
 * from the request to sync now, which takes two steps, the handlers hand the input on and return
 * the answer of the service.
 */
import { IPC } from '#shared/channels';

import { dataClearingService } from '../../data/data-clearing-service';
import { getSettings, updateSettings } from '../../settings/settings';
import { autoSyncService } from '../../sync/auto-sync-service';
import { handle } from '../handle';

export function registerSettingsRoutes(): void {
  handle(IPC.settings.get, () => getSettings());
  handle(IPC.settings.update, (changes) => updateSettings(changes));

  handle(IPC.sync.status, () => autoSyncService.status());
  handle(IPC.sync.setEnabled, ({ enabled }) => autoSyncService.setEnabled(enabled));
  handle(IPC.sync.syncNow, () => {
    // Marking is not awaited, so the status in the answer is the one read right after this call
    // and does not tell that a sync has finished.
    autoSyncService.markAllDirty();
    return autoSyncService.status();
  });
  handle(IPC.sync.resolveConflict, ({ collection, keep }) =>
    autoSyncService.resolveConflict(collection, keep),
  );
  handle(IPC.sync.forgetRemote, () => autoSyncService.forgetRemote());

  handle(IPC.userData.summary, () => dataClearingService.summary());
  handle(IPC.userData.clear, ({ categories }) => dataClearingService.clear(categories));
}
