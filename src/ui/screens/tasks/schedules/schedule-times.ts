/*
 * Draws the controls for a schedule's times as one sentence, with their errors and a preview
 * beneath. It keeps no state of its own: the values come in through `times`, and each edit goes
 * out as a partial change that the parent must merge and pass back in. The frequency decides which
 * controls are shown: none more for hourly, an expression for custom, a time for daily, and a
 * weekday and time for weekly.
 */
import { Component, input, output } from '@angular/core';

import { TimePickerComponent } from '../../../kit/date/time-picker';
import { SelectComponent } from '../../../kit/select/select';
import { FieldErrorComponent } from '../../../kit/small/field-error';
import type { FieldErrors } from './schedule-errors';
import { SchedulePreviewComponent } from './schedule-preview';
import { FREQUENCIES, type ScheduleTimes, WEEKDAYS } from './schedule-rules';

/** The fields that say when something runs. They read like a sentence. */
@Component({
  selector: 'qx-schedule-times',
  imports: [FieldErrorComponent, SchedulePreviewComponent, SelectComponent, TimePickerComponent],
  template: `
    <div class="sentence">
      <qx-select
        ariaLabel="Frequency"
        [searchable]="false"
        [options]="frequencies"
        [value]="times().scheduleType"
        (valueChange)="$event && changed.emit({ scheduleType: $event })"
      />
      @switch (times().scheduleType) {
        @case ('HOURLY') {
          <span>at the full hour</span>
        }
        @case ('CUSTOM') {
          <span>on</span>
          <input
            #cron
            class="qx-input cron"
            aria-label="Cron expression"
            placeholder="Minute hour day month weekday"
            spellcheck="false"
            [value]="times().customCron"
            [attr.aria-invalid]="!!errors().customCron"
            (input)="changed.emit({ customCron: cron.value })"
          />
        }
        @default {
          @if (times().scheduleType === 'WEEKLY') {
            <span>on</span>
            <qx-select
              ariaLabel="Weekday"
              [searchable]="false"
              [options]="weekdays"
              [value]="times().weekday"
              (valueChange)="$event !== null && changed.emit({ weekday: $event })"
            />
          }
          <span>around</span>
          <qx-time-picker
            [value]="times().time"
            [invalid]="!!errors().time"
            (valueChange)="changed.emit({ time: $event })"
          />
        }
      }
      <span>in</span>
      <input
        #zone
        class="qx-input zone"
        aria-label="Timezone"
        placeholder="Europe/Oslo"
        spellcheck="false"
        [value]="times().timezone"
        [attr.aria-invalid]="!!errors().timezone"
        (input)="changed.emit({ timezone: zone.value })"
      />
    </div>
    @for (field of fields; track field) {
      <qx-field-error [message]="errors()[field] ?? ''" />
    }
    <qx-schedule-preview [times]="times()" />
  `,
  styles: `
    :host {
      display: grid;
      gap: 0.375rem;
    }

    .sentence {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--qx-space-2);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
    }

    qx-select,
    qx-time-picker {
      width: 8.5rem;
    }

    .cron {
      width: 12rem;
      font-family: var(--qx-font-mono);
    }

    .zone {
      width: 12rem;
    }
  `,
})
export class ScheduleTimesComponent {
  readonly times = input.required<ScheduleTimes>();
  readonly errors = input.required<FieldErrors>();
  /**
   * Carries only the field that was edited. A new frequency is sent alone, so a parent that merges
   * it keeps the hidden time or expression, and it is there again when the user switches back.
   */
  readonly changed = output<Partial<ScheduleTimes>>();

  protected readonly frequencies = FREQUENCIES;
  /**
   * Sunday has the value 0. The template therefore tests the chosen weekday against null; a plain
   * truth test, as used for the frequency, would swallow Sunday.
   */
  protected readonly weekdays = WEEKDAYS;
  /**
   * The errors shown here, in this order and whatever the frequency. An error of a hidden control
   * would still appear, which is why `withoutErrorsOf` clears `time` and `customCron` when the
   * frequency changes.
   */
  protected readonly fields = ['time', 'customCron', 'timezone'] as const;
}
