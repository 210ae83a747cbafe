/*
 * Draws one column per day, with completed, failed and other tasks stacked from the bottom up. The
 * heights are relative to the busiest day shown, so the columns can be compared with each other
 * but not across periods. Pointer events on a whole column, not just on its bar, drive the shared
 * ChartTooltip, so even a day without tasks can tell its figures.
 */
import { Component, computed, inject, input } from '@angular/core';

import type { DayBucket } from '../figures';
import { ChartTooltip } from './chart-tooltip';

/** More labels than this would run into each other. */
const MOST_LABELS = 10;

/** How many tasks each day had, and how they went. */
@Component({
  selector: 'qx-daily-activity',
  template: `
    @for (bucket of buckets(); track bucket.date) {
      <div
        class="day"
        (pointerenter)="showBarTooltip($event, bucket)"
        (pointermove)="tooltip.moveTooltip($event)"
        (pointerleave)="tooltip.hideTooltip()"
      >
        <div class="bar">
          @if (bucket.total > 0) {
            <small>{{ bucket.total }}</small>
            <div
              class="other"
              [style.height.%]="
                barPct(bucket.total - bucket.completed - bucket.failed, maxBucketTotal())
              "
            ></div>
            <div class="failed" [style.height.%]="barPct(bucket.failed, maxBucketTotal())"></div>
            <div
              class="completed"
              [style.height.%]="barPct(bucket.completed, maxBucketTotal())"
            ></div>
          }
        </div>
        <span [class.gone]="$index % labelStep() !== 0">{{ bucket.label }}</span>
      </div>
    }
  `,
  styles: `
    :host {
      display: flex;
      height: 11rem;
    }

    .day {
      display: flex;
      flex: 1 1 0;
      flex-direction: column;
      min-width: 0;
      border-radius: var(--qx-radius-small);
    }

    .day:hover {
      background: var(--qx-hover);
    }

    .bar {
      display: flex;
      flex: 1;
      flex-direction: column;
      justify-content: end;
      min-height: 0;
      padding-top: 1.125rem;
      border-bottom: 1px solid var(--qx-border-strong);
    }

    small {
      flex: none;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-micro);
      font-variant-numeric: tabular-nums;
      line-height: 1.125rem;
      text-align: center;
    }

    .bar div {
      flex: none;
      width: min(72%, 2.25rem);
      margin: 0 auto;
    }

    .other {
      background: var(--qx-data-muted);
    }

    .failed {
      background: var(--qx-data-danger);
    }

    .completed {
      background: var(--qx-data-success);
    }

    span {
      display: grid;
      justify-content: center;
      height: 1.375rem;
      padding-top: 0.25rem;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-micro);
      white-space: nowrap;
    }

    .gone {
      visibility: hidden;
    }
  `,
})
export class DailyActivityComponent {
  /**
   * Dates have to be unique, because the template tracks the columns by them. Completed and failed
   * together must not exceed the total, or the rest would be negative.
   */
  readonly buckets = input.required<readonly DayBucket[]>();
  protected readonly tooltip = inject(ChartTooltip);

  /**
   * At least 1, so that a period without any tasks doesn't divide by zero, and an empty list
   * doesn't give -Infinity.
   */
  protected readonly maxBucketTotal = computed(() =>
    Math.max(1, ...this.buckets().map(({ total }) => total)),
  );
  /**
   * Every how many days a label is visible: 7 days give 1, 31 days give 4 and so 8 labels, 60 days
   * give 6 and so 10. The other labels are hidden but keep their place, so the columns stay
   * aligned. No days give 0, but then there is no column to use it.
   */
  protected readonly labelStep = computed(() => Math.ceil(this.buckets().length / MOST_LABELS));

  /**
   * With 12 tasks on the busiest day, 3 tasks are 25% high. The parts of one day add up to its
   * total, so a stack reaches 100% at most, and the top padding of the bar has room for the number
   * above it.
   */
  protected barPct(count: number, largest: number): number {
    return (count / largest) * 100;
  }

  protected showBarTooltip(event: MouseEvent, { label, total, completed, failed }: DayBucket) {
    this.tooltip.showTooltip(event, label, [
      { label: 'Completed', value: completed, color: 'var(--qx-data-success)' },
      { label: 'Failed', value: failed, color: 'var(--qx-data-danger)' },
      { label: 'Other', value: total - completed - failed, color: 'var(--qx-data-muted)' },
      { label: 'Total', value: total, color: 'var(--qx-text-muted)' },
    ]);
  }
}
