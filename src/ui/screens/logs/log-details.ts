/*
 * Shows one log entry in full: its source, level and exact time, its message, and each field of
 * its metadata as a name with a value. Everything is derived from the `entry` input, so another
 * entry replaces the whole content. The copy button takes the same entry as JSON, which means that
 * any redaction has to happen before the entry is passed in.
 */
import { Component, computed, input, output } from '@angular/core';

import type { LogEntry } from '#shared/log-entry';

import { IconButtonComponent } from '../../kit/icon/icon-button';
import { CopyButtonComponent } from '../../kit/small/copy-button';
import { formatLogTime } from './log-line';

/** Everything that one entry of the log says. */
@Component({
  selector: 'qx-log-details',
  imports: [CopyButtonComponent, IconButtonComponent],
  host: { role: 'region', 'aria-label': 'Details of the entry' },
  template: `
    <header>
      <div>
        <strong>{{ entry().component || 'Log entry' }}</strong>
        <p>{{ entry().level.toUpperCase() }} · {{ time() }}</p>
      </div>
      <qx-copy-button [text]="json()" title="Copy as JSON" />
      <button qxIconButton="x" label="Close details" small (click)="closed.emit()"></button>
    </header>
    <div class="body" tabindex="0">
      <p class="message">{{ entry().message }}</p>
      @if (facts().length > 0) {
        <dl>
          @for (fact of facts(); track fact.name) {
            <dt>{{ fact.name }}</dt>
            <dd>{{ fact.value }}</dd>
          }
        </dl>
      }
    </div>
  `,
  styleUrl: './log-details.css',
})
export class LogDetailsComponent {
  readonly entry = input.required<LogEntry>();
  readonly closed = output();

  protected readonly json = computed(() => JSON.stringify(this.entry(), undefined, 2));
  /**
   * Adds the fraction of the second, which is taken from the raw timestamp. With `.482` a time
   * that ends in `2:03:07 PM` becomes `2:03:07.482 PM`; without AM or PM the fraction goes at the
   * very end. A timestamp without a fraction leaves the text unchanged.
   */
  protected readonly time = computed(() => {
    const { timestamp } = this.entry();
    const milliseconds = /\.\d+/.exec(timestamp)?.[0] ?? '';
    // They belong to the seconds, which AM or PM may follow.
    return formatLogTime(this.entry()).replace(/(?=( [AP]M)?$)/, milliseconds);
  });
  /**
   * Text is shown as it is, since JSON would put quotes around it and escape its line breaks.
   * Other values are written as indented JSON.
   */
  protected readonly facts = computed(() =>
    Object.entries(this.entry().meta ?? {}).map(([name, value]) => ({
      name,
      value: typeof value === 'string' ? value : JSON.stringify(value, undefined, 2),
    })),
  );
}
