import type { Dialog } from '@angular/cdk/dialog';

import { openDialog } from '../../../kit/dialog/open-dialog';
import type { VarPickerData } from './var-picker-dialog';

/** Offers variables. Resolves with what to write into the field, or with nothing. */
export async function pickVariable(
  dialog: Dialog,
  data: VarPickerData,
): Promise<string | undefined> {
  const { VarPickerDialogComponent } = await import('./var-picker-dialog');
  return openDialog(dialog, VarPickerDialogComponent, {
    data,
    ariaLabel: data.title ?? (data.readOnly ? 'Available variables' : 'Insert a workflow variable'),
    autoFocus: 'input',
  });
}
