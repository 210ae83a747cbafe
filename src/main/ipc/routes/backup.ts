/*
 * Creates, lists, restores, exports and imports backups. Importing takes two calls: the caller
 * first has the user pick an archive, then sends the returned path back with a strategy for the
 * import.
 */
import * as channels from '#shared/channels/backup';

import { desktop } from '../../../desktop/desktop';
import { backupService } from '../../backup/backup-service';
import { dialogParent } from '../../core/dialog-parent';
import { routesFor } from '../handle';

export const backupRoutes = routesFor(channels, {
  create: () => backupService.create(),
  list: () => backupService.list(),
  restore: async ({ backupId, type }) => {
    await backupService.restore(backupId, type);
    // Sent only once the restore has finished; a failed restore rejects the call instead.
    return { ok: true };
  },
  exportSelected: ({ target, destinationDir }) =>
    backupService.exportSelected(target, destinationDir),
  selectArchive: async () => {
    // Only the first chosen file counts. An empty selection leaves the element undefined, which
    // the default turns into null, so callers test for null to see that nothing was picked.
    const [filePath = null] = await desktop().dialogs.open(
      {
        title: 'Select an Orvane backup archive',
        choose: 'files',
        filters: [{ name: 'Orvane backup', extensions: ['json'] }],
      },
      dialogParent(),
    );
    return { filePath };
  },
  importArchive: ({ filePath, strategy }) => backupService.importArchive(filePath, strategy),
});
