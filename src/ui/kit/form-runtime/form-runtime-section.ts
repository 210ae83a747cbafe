/*
 * Shows one sample form at a time and plays the part of its host. A button puts its form into
 * `shown`, which feeds the runtime its fields and layout. A run starts no workflow: its values go
 * as JSON into `result` and from there back into the same runtime.
 */
import { Component, signal } from '@angular/core';

import { FormRuntimeComponent } from './form-runtime';
import { everyTypeForm, sampleForms } from './sample-forms';

/** Forms as apps have them, for the page that shows the kit. */
@Component({
  selector: 'qx-form-runtime-section',
  imports: [FormRuntimeComponent],
  template: `
    <div class="row">
      @for (form of forms; track form.name) {
        <button
          type="button"
          class="qx-button qx-button-small"
          [attr.aria-pressed]="form === shown()"
          (click)="shown.set(form)"
        >
          {{ form.name }}
        </button>
      }
    </div>
    <div class="qx-card">
      <qx-form-runtime
        [fields]="shown().fields"
        [layout]="shown().layout"
        [result]="result()"
        resultFormat="json"
        (run)="result.set(text($event.values))"
      />
    </div>
  `,
  styles: `
    .row {
      display: flex;
      flex-wrap: wrap;
      gap: var(--qx-space-2);
      margin-block-end: var(--qx-space-3);
    }
  `,
})
export class FormRuntimeSectionComponent {
  protected readonly forms = [everyTypeForm, ...sampleForms];
  /**
   * The buttons compare by identity to mark the pressed one, so this must hold an object out of
   * `forms`, not a copy.
   */
  protected readonly shown = signal(everyTypeForm);
  protected readonly result = signal('');
  protected readonly text = (values: unknown): string => JSON.stringify(values, null, 2);
}
