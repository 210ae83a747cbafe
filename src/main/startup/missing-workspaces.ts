import { existsSync } from 'node:fs';

import { desktop } from '../../desktop/desktop';
import { getAppPaths } from '../core/paths';
import { mainWindow } from '../window/main-window';

/** Tasks would fail one after the other without the folder: whoever starts Orvane hears of it first. */
export async function tellOfMissingWorkspaces(): Promise<void> {
  const { workspaces } = getAppPaths();
  if (existsSync(workspaces)) return;
  await desktop().dialogs.message(
    {
      kind: 'warning',
      title: 'Orvane',
      message: 'The folder for workspaces cannot be reached.',
      detail: `${workspaces}\n\nIf it is on another disk, connect that disk. Or choose another folder in Settings → Security. Until then, tasks that need it fail.`,
      buttons: ['OK'],
      cancelButton: 0,
    },
    mainWindow(),
  );
}
