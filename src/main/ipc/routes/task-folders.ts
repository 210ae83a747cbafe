/*
 * Lets the user select a folder, and lists, forgets or clears the recent ones, all through the
 * folder service.
 */
import * as channels from '#shared/channels/task-folders';

import { folderService } from '../../tasks/folder-service';
import { routesFor } from '../handle';

export const taskFoldersRoutes = routesFor(channels, {
  selectFolder: () => folderService.select(),
  recentFolders: () => folderService.recent(),
  removeRecentFolder: ({ path }) => folderService.forget(path),
  clearRecentFolders: () => folderService.clearRecents(),
});
