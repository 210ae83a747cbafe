import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, inject } from '@angular/core';

import type { VariableGroup } from './variable-group';

export interface VarPickerData {
  readonly groups: readonly VariableGroup[];
  /** A click copies a variable and inserts none. */
  readonly readOnly: boolean;
  /** Whose secrets are offered: empty before the first save. Without it, no secrets are. */
  readonly workflowId?: string;
  readonly title?: string;
}

/** Offers variables. Closes with what to write into a field, or with nothing. */
@Component({ selector: 'qx-var-picker-dialog', host: { class: 'qx-dialog' }, template: '' })
export class VarPickerDialogComponent {
  protected readonly data = inject<VarPickerData>(DIALOG_DATA);
  protected readonly dialog = inject<DialogRef<string>>(DialogRef);
}
