import { desktop } from '../../desktop/desktop';
import { damagedDatabase } from '../database/client';
import { mainWindow } from '../window/main-window';

/** Whoever finds all his work gone must hear that it is not, and where it is. */
export async function tellOfDamagedDatabase(): Promise<void> {
  const path = damagedDatabase();
  if (path === undefined) return;
  const { dialogs, system } = desktop();
  const { button } = await dialogs.message(
    {
      kind: 'warning',
      title: 'Orvane',
      message: 'Your data could not be read, so Orvane began with an empty workspace.',
      detail: `The damaged file is kept:\n${path}\n\nYou can restore a backup in the settings.`,
      buttons: ['OK', 'Show the file'],
      cancelButton: 0,
    },
    mainWindow(),
  );
  if (button === 1) await system.revealFile(path);
}
