import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, inject } from '@angular/core';

import type { StepType } from '#shared/step-types';

export interface StepPickerData {
  /** Says where the step will go: "to append". */
  readonly context?: string;
}

/** Offers the types of step. Closes with the chosen one, or with nothing. */
@Component({
  selector: 'qx-step-picker-dialog',
  host: { class: 'qx-dialog' },
  template: '',
})
export class StepPickerDialogComponent {
  protected readonly data = inject<StepPickerData>(DIALOG_DATA);
  protected readonly dialog = inject<DialogRef<StepType>>(DialogRef);
}
