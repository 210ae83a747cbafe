/*
 * Edits a start and an end that live together as one record in the field's value. The field's type
 * picks the control for both ends: `date-range` gets date pickers, and whatever else is shown here
 * gets time pickers. A picker reads its end through `endOf` and reports a change to `setEnd`,
 * which hands a whole new record to the field, so no copy of either end is held here.
 */
import { Component } from '@angular/core';

import { valueOfKey } from '#shared/forms/form-values';
import { plainText, recordOf } from '#shared/workflow/json-value';

import { DatePickerComponent } from '../../../date/date-picker';
import { TimePickerComponent } from '../../../date/time-picker';
import { FieldDirective } from '../../field-control';

/** From one day or time to another. */
@Component({
  selector: 'qx-period-field',
  imports: [DatePickerComponent, TimePickerComponent],
  template: `
    @for (end of ends; track end.key) {
      <label>
        <span class="qx-hint">{{ end.label }}</span>
        @if (field().type === 'date-range') {
          <qx-date-picker
            [disabled]="isLocked()"
            [invalid]="isInvalid()"
            [value]="endOf(end.key)"
            (valueChange)="setEnd(end.key, $event)"
          />
        } @else {
          <qx-time-picker
            [ariaLabel]="end.label"
            [disabled]="isLocked()"
            [invalid]="isInvalid()"
            [value]="endOf(end.key)"
            (valueChange)="setEnd(end.key, $event)"
          />
        }
      </label>
    }
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(9rem, 100%), 1fr));
      gap: var(--qx-space-2) var(--qx-space-3);
    }

    label {
      display: grid;
      gap: 0.25rem;
    }
  `,
})
export class PeriodFieldComponent extends FieldDirective {
  protected readonly ends = [
    { key: 'start', label: 'Start' },
    { key: 'end', label: 'End' },
  ];

  protected endOf(key: string): string {
    return plainText(valueOfKey(recordOf(this.value()), key));
  }

  /**
   * Spreads the present record first, so the other end stays: setting `end` to '17:00' on { start:
   * '09:00' } gives both.
   */
  protected setEnd(key: string, value: string): void {
    this.set({ ...recordOf(this.value()), [key]: value });
  }
}
