import { Component, computed, input, model } from '@angular/core';

import { DatePickerComponent } from '../../kit/date/date-picker';
import { TimePickerComponent } from '../../kit/date/time-picker';

/** Until the user chooses a time for the day. */
const FIRST_TIME = '09:00';

/** A day with a time of day, "2027-01-05T17:00" by the user's own clock, or an empty text for none. */
@Component({
  selector: 'qx-moment-field',
  imports: [DatePickerComponent, TimePickerComponent],
  host: { role: 'group', '[attr.aria-label]': 'label()' },
  template: `
    <span class="qx-label" aria-hidden="true">{{ label() }}</span>
    <qx-date-picker [value]="day()" (valueChange)="choose($event, time())" />
    <qx-time-picker
      placeholder="Time"
      [ariaLabel]="label() + ' time'"
      [disabled]="!day()"
      [value]="time()"
      (valueChange)="choose(day(), $event ?? '')"
    />
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: minmax(0, 1.2fr) minmax(0, 1fr);
      gap: 0.375rem var(--qx-space-1);
    }

    .qx-label {
      grid-column: 1 / -1;
    }
  `,
})
export class MomentFieldComponent {
  readonly label = input.required<string>();
  readonly value = model('');

  protected readonly day = computed(() => this.value().split('T')[0] ?? '');
  protected readonly time = computed(() => this.value().split('T')[1] ?? '');

  protected choose(day: string | undefined, time: string): void {
    this.value.set(day ? `${day}T${time || FIRST_TIME}` : '');
  }
}
