/*
 * Reads and changes settings, with extra steps for the folder that holds the workspaces. Picking a
 * folder only checks it; a second request stores it, and a third restarts the app.
 */
import * as channels from '#shared/channels/settings';

import { desktop } from '../../../desktop/desktop';
import { defaultWorkspacesDir, getAppPaths, setStoredWorkspaceRoot } from '../../core/paths';
import { declareQuitWithoutPrompt } from '../../window/quit';
import { checkWorkspaceRoot } from '../../security/workspace-root';
import { getSettings, updateSettings } from '../../settings/settings';
import { dialogParent } from '../../core/dialog-parent';
import { routesFor } from '../handle';

/** Leaves the answer time to reach the window. */
const RESTART_DELAY_MS = 150;

export const settingsRoutes = routesFor(channels, {
  get: () => getSettings(),
  update: (changes) => updateSettings(changes),
  pickWorkspaceRoot: async () => {
    // An empty selection leaves path null, since the default applies when the array has no first
    // entry.
    const [path = null] = await desktop().dialogs.open(
      {
        title: 'Choose where Orvane keeps workspaces',
        choose: 'folder',
        newFolder: true,
        startFolder: getAppPaths().workspaces,
      },
      dialogParent(),
    );
    // The check's message is returned rather than thrown, so the window can show it beside the
    // chosen path. No choice means no error.
    return { path, error: path === null ? null : await checkWorkspaceRoot(path) };
  },
  workspaceRootInfo: () => {
    const current = getAppPaths().workspaces;
    const standard = defaultWorkspacesDir();
    return {
      current,
      default: standard,
      isDefault: current === standard,
      platform: process.platform,
    };
  },
  setWorkspaceRoot: async ({ path }) => {
    // Checked again, because the path comes from the window and the folder may have changed since
    // it was picked. Null skips the check.
    const refusal = path === null ? null : await checkWorkspaceRoot(path);
    // Thrown before the path is stored, so a refused folder leaves the earlier setting in place.
    if (refusal !== null) throw new Error(refusal);
    setStoredWorkspaceRoot(path);
    // A null path is answered with the default folder.
    return { path: path ?? defaultWorkspacesDir(), restartRequired: true };
  },
  restartApp: () => {
    setTimeout(() => {
      // Declared before quitting, so that the quit prompt does not hold up the restart.
      declareQuitWithoutPrompt('relaunch');
      desktop().app.relaunch();
      desktop().app.quit();
    }, RESTART_DELAY_MS);
    return { restarting: true };
  },
});
