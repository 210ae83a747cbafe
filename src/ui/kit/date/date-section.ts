/*
 * Lays out date pickers side by side for comparison: one bound to a signal, one marked invalid
 * with its own placeholder, one disabled with a fixed day, and one inside a dialog. The dialog's
 * content is a template of this same component, so its Close button can use the same injected
 * service that opened it.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, inject, signal } from '@angular/core';

import { DatePickerComponent } from './date-picker';

/** The date picker in all its states, for the page that shows the kit. */
@Component({
  selector: 'qx-date-section',
  imports: [DatePickerComponent],
  template: `
    <label class="qx-field">
      <span class="qx-label">From</span>
      <qx-date-picker [(value)]="from" />
    </label>
    <label class="qx-field">
      <span class="qx-label">To</span>
      <qx-date-picker invalid placeholder="Any day" />
    </label>
    <label class="qx-field">
      <span class="qx-label">Disabled</span>
      <qx-date-picker disabled value="2026-02-14" />
    </label>
    <button
      type="button"
      class="qx-button"
      (click)="dialog.open(inDialog, { ariaLabel: 'Period' })"
    >
      In a dialog…
    </button>
    <ng-template #inDialog>
      <div class="qx-dialog qx-dialog-small">
        <div class="qx-dialog-body">
          <label class="qx-field">
            <span class="qx-label">Until</span>
            <qx-date-picker />
          </label>
          <button type="button" class="qx-button" (click)="dialog.closeAll()">Close</button>
        </div>
      </div>
    </ng-template>
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(17rem, 100%), 1fr));
      gap: var(--qx-space-4);
    }

    :host > .qx-button {
      place-self: end start;
    }
  `,
})
export class DateSectionComponent {
  /**
   * Used by the template both to open the dialog and, through closeAll(), to close it; that call
   * closes other open dialogs as well.
   */
  protected readonly dialog = inject(Dialog);
  /**
   * Bound in both directions, so a day chosen in the first picker is written back here as
   * "YYYY-MM-DD" text.
   */
  protected readonly from = signal('2025-03-05');
}
