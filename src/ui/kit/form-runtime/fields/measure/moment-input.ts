/*
 * Wraps a native date or time input and reports half-typed parts as NaN, which the element itself
 * shows only through its validity. The bound value comes in, an effect writes it into the element,
 * and read() sends out what was typed. For types with a day, the calendar is given day() and
 * answers through setDay(), which leaves by the same output. The component keeps no value of its
 * own, so the owner has to bind what was emitted back in.
 */
import {
  Component,
  type ElementRef,
  booleanAttribute,
  computed,
  effect,
  input,
  output,
  viewChild,
} from '@angular/core';

import { plainText } from '#shared/workflow/json-value';

import { DatePickerComponent } from '../../../date/date-picker';

export type MomentType = 'date' | 'time' | 'datetime-local' | 'month' | 'week';

/** Years have four digits. */
const LATEST: Partial<Record<MomentType, string>> = {
  date: '9999-12-31',
  'datetime-local': '9999-12-31T23:59',
};

/**
 * A day, a time, both, a month or a week, typed part by part; days can be picked from a calendar, too.
 * Half of one, such as a day without its year, is `NaN`: neither nothing nor what stood there before.
 */
@Component({
  selector: 'qx-moment-input',
  imports: [DatePickerComponent],
  template: `
    <input
      #line
      class="qx-input"
      [class.empty]="!text()"
      [class.has-calendar]="hasDay()"
      [type]="type()"
      [id]="inputId()"
      [attr.aria-label]="ariaLabel() || null"
      [attr.aria-describedby]="noteId() || null"
      [attr.aria-required]="required() || null"
      [attr.aria-invalid]="invalid() || null"
      [attr.min]="min() || null"
      [attr.max]="max() || latest()"
      [disabled]="disabled()"
      [readOnly]="readOnly()"
      (change)="read()"
      (blur)="read()"
      (keydown.control.enter)="read()"
      (keydown.meta.enter)="read()"
    />
    @if (hasDay()) {
      <qx-date-picker
        iconOnly
        ariaLabel="Open the calendar"
        [disabled]="disabled() || readOnly()"
        [value]="day()"
        (valueChange)="setDay($event ?? '')"
      />
    }
  `,
  styles: `
    :host {
      position: relative;
      display: block;
      min-width: 0;
    }

    input {
      width: 100%;
      font-variant-numeric: tabular-nums;
    }

    .empty:not(:focus) {
      color: var(--qx-text-faint);
    }

    .has-calendar {
      padding-inline-end: 2rem;
    }

    qx-date-picker {
      position: absolute;
      inset-block: 0;
      inset-inline-end: 0.25rem;
      display: grid;
      align-items: center;
    }

    /* The kit has a calendar of its own. */
    ::-webkit-calendar-picker-indicator {
      display: none;
    }
  `,
})
export class MomentInputComponent {
  readonly type = input.required<MomentType>();
  readonly value = input<unknown>('');
  readonly inputId = input('');
  readonly ariaLabel = input('');
  readonly noteId = input('');
  readonly min = input<unknown>();
  readonly max = input<unknown>();
  readonly required = input(false, { transform: booleanAttribute });
  readonly invalid = input(false, { transform: booleanAttribute });
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly readOnly = input(false, { transform: booleanAttribute });
  readonly valueChange = output<string | number>();

  private readonly line = viewChild.required<ElementRef<HTMLInputElement>>('line');
  protected readonly text = computed(() => plainText(this.value()));
  protected readonly hasDay = computed(() => ['date', 'datetime-local'].includes(this.type()));
  /**
   * Only the types with a day have a cap of their own. For the others null leaves the max
   * attribute out, unless the owner gives one.
   */
  protected readonly latest = computed(() => LATEST[this.type()] ?? null);
  /**
   * The calendar gets the part before the T, so 2024-05-01T09:30 gives 2024-05-01. For NaN it gets
   * an empty day.
   */
  protected readonly day = computed(() =>
    Number.isNaN(this.value()) ? '' : (this.text().split('T')[0] ?? ''),
  );

  constructor() {
    // What is half typed stays until it is another value that is to be seen.
    effect(() => {
      // Half-typed parts make the element's value an empty string, so comparing texts alone would
      // take them for an empty field. As badInput counts too, a value reset to nothing still
      // clears them, while a bound NaN leaves them standing.
      const { nativeElement } = this.line();
      const isShown = nativeElement.value === this.text() && !nativeElement.validity.badInput;
      if (!isShown && !Number.isNaN(this.value())) nativeElement.value = this.text();
    });
  }

  /**
   * One edit can lead here twice, by change and then by blur. The comparison with text() keeps the
   * second call silent once the owner has bound the first result. It compares strings because NaN
   * never equals itself.
   */
  protected read(): void {
    const { value, validity } = this.line().nativeElement;
    const typed = validity.badInput ? Number.NaN : value;
    if (String(typed) !== this.text()) this.valueChange.emit(typed);
  }

  /** A day without a time begins at midnight. */
  protected setDay(day: string): void {
    // Picking 2024-06-02 over 2024-05-01T09:30 keeps the time and emits 2024-06-02T09:30. A
    // cleared day emits an empty string, without a time left over.
    const [, time = '00:00'] = this.text().split('T');
    this.valueChange.emit(this.type() === 'date' || !day ? day : `${day}T${time}`);
  }
}
