/*
 * Turns the chosen times into a sentence and the next moment they fall on. Both start from the
 * cron expression built from the input: the words follow at once, while the next run is worked out
 * asynchronously whenever the expression or timezone changes.
 */
import { Component, computed, input, resource } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { momentText } from '../../../kit/time/moment-text';
import { type ScheduleTimes, buildCron, describe } from './schedule-rules';

/** Says in words when a schedule runs, and when it does next. */
@Component({
  selector: 'qx-schedule-preview',
  imports: [IconComponent],
  host: { class: 'qx-hint', 'aria-live': 'polite' },
  template: `<qx-icon name="calendar" [size]="14" />{{ words() }}. {{ next() }}`,
  styles: `
    :host {
      display: flex;
      align-items: center;
      gap: var(--qx-space-2);
      min-height: 1.25rem;
      font-variant-numeric: tabular-nums;
    }
  `,
})
export class SchedulePreviewComponent {
  readonly times = input.required<ScheduleTimes>();

  private readonly expression = computed(() => buildCron(this.times()));
  protected readonly words = computed(() => describe(this.times().scheduleType, this.expression()));
  private readonly nextRun = resource({
    params: () => ({ expression: this.expression(), timezone: this.times().timezone.trim() }),
    loader: async ({ params: { expression, timezone } }) => {
      // Imported only when a preview needs it, which keeps the cron code out of the initial load.
      const { nextTime } = await import('#shared/cron-expression');
      return { time: nextTime(expression, timezone) };
    },
  });
  protected readonly next = computed(() => {
    // Undefined while loading, which gives an empty text; an answer without a time means that no
    // next run was found.
    const answer = this.nextRun.value();
    if (!answer) return '';
    if (!answer.time) return 'It names no time yet.';
    return `Next run: ${momentText(answer.time, 'coming')}, your time.`;
  });
}
