/*
 * Warns over the main window when `damagedDatabase` reports a damaged file, and does nothing
 * otherwise. The wording follows `recoveredRows`: with 12 the detail begins "12 records are back",
 * with 0 the user reads that Orvane began with an empty workspace.
 */
import { desktop } from '../../desktop/desktop';
import { damagedDatabase } from '../database/client';
import { mainWindow } from '../window/main-window';

/** Whoever finds all his work gone must hear that it is not, and where it is. */
export async function tellOfDamagedDatabase(): Promise<void> {
  const damaged = damagedDatabase();
  if (!damaged) return;
  const { path, recoveredRows } = damaged;
  const { dialogs, system } = desktop();
  const { button } = await dialogs.message(
    {
      kind: 'warning',
      title: 'Orvane',
      message:
        recoveredRows > 0
          ? 'Your data was damaged. Orvane recovered what could still be read.'
          : 'Your data could not be read, so Orvane began with an empty workspace.',
      detail: `${recoveredRows > 0 ? `${recoveredRows} records are back. If something is missing, restore a backup in the settings.` : 'You can restore a backup in the settings.'}\n\nThe damaged file is kept:\n${path}`,
      buttons: ['OK', 'Show the file'],
      cancelButton: 0,
    },
    mainWindow(),
  );
  // Buttons count from 0, so 1 is 'Show the file'. OK and cancelling both give 0.
  if (button === 1) await system.revealFile(path);
}
