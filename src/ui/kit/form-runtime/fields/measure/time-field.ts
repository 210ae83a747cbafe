import { Component, computed } from '@angular/core';

import { todayValueFor } from '../../values/first-values';
import { DatePickerComponent } from '../../../date/date-picker';
import { TimePickerComponent } from '../../../date/time-picker';
import { FieldDirective } from '../../field-control';

/** A day, a time, both, a month or a week. */
@Component({
  selector: 'qx-time-field',
  imports: [DatePickerComponent, TimePickerComponent],
  template: `
    @let item = field();
    @if (item.type === 'month' || item.type === 'week') {
      <input
        #part
        class="qx-input"
        [class.empty]="!text()"
        [id]="control().id"
        [type]="item.type"
        [attr.min]="item.min"
        [attr.max]="item.max"
        [attr.aria-required]="control().required() || null"
        [attr.aria-invalid]="isInvalid() || null"
        [attr.aria-describedby]="control().noteId"
        [disabled]="control().disabled()"
        [readOnly]="control().readOnly()"
        [value]="text()"
        (change)="set(part.value)"
      />
    }
    @if (item.type === 'date' || item.type === 'datetime-local') {
      <label>
        <span class="qx-visually-hidden">{{ item.label }}</span>
        <qx-date-picker
          [placeholder]="item.placeholder || 'Select date'"
          [disabled]="isLocked()"
          [invalid]="isInvalid()"
          [value]="day()"
          (valueChange)="setDay($event)"
        />
      </label>
    }
    @if (item.type === 'time' || item.type === 'datetime-local') {
      <qx-time-picker
        [ariaLabel]="item.label"
        [disabled]="isLocked()"
        [invalid]="isInvalid()"
        [value]="time()"
        (valueChange)="setTime($event)"
      />
    }
  `,
  styles: `
    :host {
      display: flex;
      gap: var(--qx-space-2);
    }

    :host > * {
      flex: 1;
      min-width: 0;
    }

    .empty:not(:focus) {
      color: var(--qx-text-faint);
    }

    /* The keys change each part in its place: no need for a calendar of the browser's own. */
    ::-webkit-calendar-picker-indicator {
      display: none;
    }
  `,
})
export class TimeFieldComponent extends FieldDirective {
  private readonly hasBoth = computed(() => this.field().type === 'datetime-local');
  protected readonly day = computed(() => this.text().split('T')[0] ?? '');
  protected readonly time = computed(() =>
    this.hasBoth() ? (this.text().split('T')[1] ?? '').slice(0, 5) : this.text(),
  );

  /** A day without a time begins at midnight. */
  protected setDay(day: string): void {
    this.set(this.hasBoth() && day ? `${day}T${this.time() || '00:00'}` : day);
  }

  protected setTime(time: string): void {
    if (!this.hasBoth()) return this.set(time);
    const day = this.day() || todayValueFor('date');
    this.set(time ? `${day}T${time}` : '');
  }
}
