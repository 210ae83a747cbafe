import { Component, input, output } from '@angular/core';

import { LEAST_POLL_SECONDS } from '#shared/records/email-trigger';

import { DatePickerComponent } from '../../../../kit/date/date-picker';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import type { Missing, TriggerForm } from './trigger-form';

/** Which messages start a run, and how often Orvane looks for them. */
@Component({
  selector: 'qx-mail-filters',
  imports: [DatePickerComponent, FieldErrorComponent],
  template: `
    @let form = this.form();
    <section>
      <header>
        <h3>Which emails <small>optional</small></h3>
        <p>Leave the filters blank to run on every new email in the range.</p>
      </header>
      <div class="fields">
        <div class="qx-field">
          <label class="qx-label" for="mail-subject">Subject contains</label>
          <input
            #subject
            id="mail-subject"
            class="qx-input"
            placeholder="job, hiring, opportunity"
            [value]="form.filterSubject"
            (input)="changed.emit({ filterSubject: subject.value })"
          />
          <p class="qx-hint">Comma-separated.</p>
        </div>
        <div class="qx-field">
          <label class="qx-label" for="mail-from">From contains</label>
          <input
            #from
            id="mail-from"
            class="qx-input"
            placeholder="recruiter, @example.com"
            [value]="form.filterFrom"
            (input)="changed.emit({ filterFrom: from.value })"
          />
          <p class="qx-hint">Comma-separated.</p>
        </div>
        <div class="qx-field">
          <label class="qx-label" for="mail-interval">Check every (seconds)</label>
          <input
            #interval
            id="mail-interval"
            type="number"
            class="qx-input"
            [min]="leastSeconds"
            [value]="form.pollSeconds"
            (input)="changed.emit({ pollSeconds: interval.valueAsNumber })"
          />
        </div>
      </div>
      <div class="fields">
        <div class="qx-field">
          <span class="qx-label">From date</span>
          <qx-date-picker
            ariaLabel="From date"
            [value]="form.dateFrom"
            (valueChange)="changed.emit({ dateFrom: $event ?? '' })"
          />
          <p class="qx-hint">Defaults to today so older mail is not scanned.</p>
        </div>
        <div class="qx-field">
          <span class="qx-label">To date <small>optional</small></span>
          <qx-date-picker
            ariaLabel="To date"
            [value]="form.dateTo"
            [invalid]="!!missing().dateTo"
            (valueChange)="changed.emit({ dateTo: $event ?? '' })"
          />
          <qx-field-error [message]="missing().dateTo ? 'It lies before the first day.' : ''" />
          @if (!missing().dateTo) {
            <p class="qx-hint">Blank keeps polling future mail.</p>
          }
        </div>
      </div>
    </section>
  `,
  styleUrl: './trigger-editor.css',
})
export class MailFiltersComponent {
  protected readonly leastSeconds = LEAST_POLL_SECONDS;
  readonly form = input.required<TriggerForm>();
  readonly missing = input.required<Missing>();
  readonly changed = output<Partial<TriggerForm>>();
}
