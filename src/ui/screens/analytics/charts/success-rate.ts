/*
 * Draws the completion rate per day as a line with a filled area below it. Line and area are SVG
 * paths in a box of 300 by 130 that is stretched to the space there is. Dots and day labels are
 * HTML elements placed by percent over it, so the stretching doesn't distort them. Everything
 * derives from `points`, and the dots report to the shared ChartTooltip.
 */
import { Component, computed, inject, input } from '@angular/core';

import type { DayBucket } from '../figures';
import { ChartTooltip } from './chart-tooltip';

/**
 * The y of 0%. The line for 100% is at 16, so the plot is 106 high. The grid lines and the marks
 * in the template and styles repeat these numbers and have to change with them.
 */
const BOTTOM = 122;

/** The share of tasks that were completed, over the days that had any. */
@Component({
  selector: 'qx-success-rate',
  template: `
    <div class="marks" aria-hidden="true"><span>100%</span><span>50%</span><span>0%</span></div>
    <div class="plot">
      <svg viewBox="0 0 300 130" preserveAspectRatio="none" aria-hidden="true">
        @for (y of [16, 69, 122]; track y) {
          <line x1="0" x2="300" [attr.y1]="y" [attr.y2]="y" />
        }
        <path class="area" [attr.d]="area()" />
        <path class="line" [attr.d]="line()" />
      </svg>
      @for (point of points(); track point.bucket.date) {
        <i
          [style.left.%]="point.x / 3"
          [style.top.%]="point.y / 1.3"
          (pointerenter)="showLineTooltip($event, point.bucket)"
          (pointermove)="tooltip.moveTooltip($event)"
          (pointerleave)="tooltip.hideTooltip()"
        ></i>
        @if (isLabelled($index)) {
          <span
            class="day"
            [class.first]="$first"
            [class.last]="$last"
            [style.left.%]="point.x / 3"
            >{{ point.bucket.label }}</span
          >
        }
      }
    </div>
  `,
  styles: `
    :host {
      display: flex;
      gap: var(--qx-space-2);
      height: 11rem;
      padding-bottom: 1.25rem;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-micro);
    }

    .marks {
      position: relative;
      width: 1.75rem;
    }

    .marks span {
      position: absolute;
      right: 0;
      top: calc(100% * 16 / 130);
      transform: translateY(-50%);
    }

    .marks span:nth-child(2) {
      top: calc(100% * 69 / 130);
    }

    .marks span:nth-child(3) {
      top: calc(100% * 122 / 130);
    }

    .plot {
      position: relative;
      flex: 1;
      min-width: 0;
    }

    svg {
      position: absolute;
      width: 100%;
      height: 100%;
    }

    line {
      stroke: var(--qx-border);
      vector-effect: non-scaling-stroke;
    }

    .area {
      fill: var(--qx-data-success);
      opacity: 0.12;
    }

    .line {
      fill: none;
      stroke: var(--qx-data-success);
      stroke-linejoin: round;
      stroke-width: 2;
      vector-effect: non-scaling-stroke;
    }

    i {
      position: absolute;
      display: grid;
      width: 1.25rem;
      height: 1.25rem;
      margin: -0.625rem;
      place-items: center;
    }

    i::before {
      content: '';
      width: 0.4375rem;
      height: 0.4375rem;
      border: 2px solid var(--qx-surface);
      border-radius: 50%;
      background: var(--qx-data-success);
      box-sizing: content-box;
    }

    i:hover::before {
      transform: scale(1.25);
    }

    .day {
      position: absolute;
      top: 100%;
      white-space: nowrap;
      transform: translateX(-50%);
    }

    .first {
      transform: translateX(-0.5rem);
    }

    .last {
      transform: translateX(calc(-100% + 0.5rem));
    }
  `,
})
export class SuccessRateComponent {
  /** Those with tasks, in the order of their days. At least two. */
  readonly buckets = input.required<readonly DayBucket[]>();
  /**
   * The same instance as in the other charts, so that one box serves them all.
   */
  protected readonly tooltip = inject(ChartTooltip);

  /** In a box of 300 by 130. */
  protected readonly points = computed(() =>
    this.buckets().map((bucket, index, { length }) => ({
      bucket,
      x: 8 + (index * 284) / (length - 1),
      y: BOTTOM - (106 * bucket.completed) / bucket.total,
    })),
  );
  /**
   * Joins the points into one path, such as "M8 95.5L150 16L292 122" for rates of 25%, 100% and
   * 0%. These also show the geometry: x runs from 8 to 292 in equal steps by index, not by date,
   * and 25% is 122 - 106 / 4 = 95.5. A single point would divide by zero for x, and a day without
   * tasks for y.
   */
  protected readonly line = computed(
    () =>
      `M${this.points()
        .map(({ x, y }) => `${x} ${y}`)
        .join('L')}`,
  );
  /**
   * Continues the line down to the bottom under the last point, back to below the first, and
   * closes there. For the example above it adds "L292 122L8 122Z".
   */
  protected readonly area = computed(() => {
    const [first, last] = [this.points().at(0), this.points().at(-1)];
    return `${this.line()}L${last?.x} ${BOTTOM}L${first?.x} ${BOTTOM}Z`;
  });

  /**
   * Up to six days are all labelled; from seven on only the first and the last, which the styles
   * shift inwards so that they don't stick out of the plot.
   */
  protected isLabelled(index: number): boolean {
    const { length } = this.points();
    return length <= 6 || index === 0 || index === length - 1;
  }

  protected showLineTooltip(event: MouseEvent, { label, completed, total }: DayBucket): void {
    this.tooltip.showTooltip(event, label, [
      {
        label: 'Success Rate',
        value: `${((completed / total) * 100).toFixed(1)}%`,
        color: 'var(--qx-data-success)',
      },
      { label: 'Completed', value: completed, color: 'var(--qx-data-success)' },
      { label: 'Total Tasks', value: total, color: 'var(--qx-text-muted)' },
    ]);
  }
}
