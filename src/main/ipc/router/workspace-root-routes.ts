/*
 * Shows, picks, checks and stores the folder for managed workspaces, and restarts the app on
 * request. Picking stores nothing: the window gets the path and its fault, if any, and has to send
 * the path back to have it stored. The restart is a separate call, too.
 */
import { IPC } from '#shared/channels';

import { desktop } from '../../../desktop/desktop';
import { defaultWorkspacesDir, getAppPaths, setStoredWorkspaceRoot } from '../../core/paths';
import { declareQuitWithoutPrompt } from '../../quit/quit';
import { checkWorkspaceRoot } from '../../security/workspace-root';
import { dialogParent } from '../dialog-parent';
import { handle } from '../handle';

/** Leaves the answer time to reach the window. */
const RESTART_DELAY_MS = 150;

/** Where the managed workspaces lie. A new place counts from the next start. */
export function registerWorkspaceRootRoutes(): void {
  handle(IPC.settings.workspaceRootInfo, () => {
    const current = getAppPaths().workspaces;
    const standard = defaultWorkspacesDir();
    return {
      current,
      default: standard,
      isDefault: current === standard,
      platform: process.platform,
    };
  });

  handle(IPC.settings.pickWorkspaceRoot, async () => {
    // An empty answer from the dialog leaves the first element undefined, which the default turns
    // into null.
    const [path = null] = await desktop().dialogs.open(
      {
        title: 'Choose where Orvane keeps workspaces',
        choose: 'folder',
        newFolder: true,
        startFolder: getAppPaths().workspaces,
      },
      dialogParent(),
    );
    // A path that fails the check is still returned, next to the reason, while a null path comes
    // with a null error.
    return { path, error: path === null ? null : await checkWorkspaceRoot(path) };
  });

  handle(IPC.settings.setWorkspaceRoot, async ({ path }) => {
    // Checked again because the path comes from the window and need not be one that was picked.
    // Null means the standard folder and skips the check.
    const refusal = path === null ? null : await checkWorkspaceRoot(path);
    if (refusal !== null) throw new Error(refusal);
    setStoredWorkspaceRoot(path);
    return { path: path ?? defaultWorkspacesDir(), restartRequired: true };
  });

  handle(IPC.settings.restartApp, () => {
    setTimeout(() => {
      // Declared before `quit()`, so the reason is on record when quitting begins.
      declareQuitWithoutPrompt('relaunch');
      desktop().app.relaunch();
      desktop().app.quit();
    }, RESTART_DELAY_MS);
    return { restarting: true };
  });
}
