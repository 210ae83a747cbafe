import type { Dialog } from '@angular/cdk/dialog';

import { openDialog } from '../../../../kit/dialog/open-dialog';

/** Shows what Orvane can do on this computer, and what its tools wait for. */
export async function openThisComputer(dialog: Dialog): Promise<void> {
  const { ThisComputerComponent } = await import('./this-computer');
  await openDialog(dialog, ThisComputerComponent, {
    ariaLabel: 'What Orvane can do on this computer',
    disableClose: false,
    autoFocus: 'dialog',
  });
}
