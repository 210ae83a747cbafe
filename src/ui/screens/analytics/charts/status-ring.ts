/*
 * Draws the shares of the statuses as arcs of a ring, with the total in its middle and a list
 * beside it. Each arc is a full circle of which a dash pattern shows only one piece, shifted to
 * where the arc before it ended. The list, the arcs and the shared tooltip read the same shares,
 * so they agree in order, color and percent.
 */
import { Component, computed, inject, input } from '@angular/core';

import { statusText } from '../../../kit/badge/status-text';
import type { StatusShare } from '../figures';
import { ChartTooltip } from './chart-tooltip';

/**
 * The stroke is 16 wide, half of it outside the radius, so the ring reaches 68 from the center and
 * fits the 75 that the view box has.
 */
const RADIUS = 60;
/**
 * The circumference, about 377. Dash lengths are measured along the circle, so it has to follow
 * the radius that is drawn.
 */
const ROUND = 2 * Math.PI * RADIUS;

/** How the tasks of a period divide among their statuses. */
@Component({
  selector: 'qx-status-ring',
  template: `
    <div class="ring">
      <svg viewBox="0 0 150 150" aria-hidden="true">
        <circle class="ground" cx="75" cy="75" [attr.r]="radius" />
        @for (arc of arcs(); track arc.share.status) {
          <circle
            cx="75"
            cy="75"
            [attr.r]="radius"
            [style.stroke]="arc.share.color"
            [attr.stroke-dasharray]="arc.length + ' ' + (round - arc.length)"
            [attr.stroke-dashoffset]="-arc.start"
            (pointerenter)="showDonutTooltip($event, arc.share)"
            (pointermove)="tooltip.moveTooltip($event)"
            (pointerleave)="tooltip.hideTooltip()"
          />
        }
      </svg>
      <p>
        <strong>{{ total().toLocaleString() }}</strong> Tasks
      </p>
    </div>
    <ul>
      @for (share of shares(); track share.status) {
        <li>
          <i [style.background]="share.color"></i>
          <span>{{ nameOf(share.status) }}</span>
          <b>{{ share.count.toLocaleString() }}</b>
          <em>{{ percent(share) }}</em>
        </li>
      }
    </ul>
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
      gap: var(--qx-space-4);
      min-height: 11rem;
    }

    .ring {
      position: relative;
      flex: none;
      width: 8.5rem;
    }

    svg {
      display: block;
      transform: rotate(-90deg);
    }

    circle {
      fill: none;
      stroke-width: 16;
    }

    .ground {
      stroke: var(--qx-surface-3);
    }

    .ring p {
      position: absolute;
      inset: 0;
      display: grid;
      align-content: center;
      justify-items: center;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      line-height: 1.25;
      pointer-events: none;
    }

    strong {
      color: var(--qx-text);
      font-size: var(--qx-type-heading);
      font-weight: 600;
      font-variant-numeric: tabular-nums;
    }

    ul {
      flex: 1;
      min-width: 0;
      max-height: 11rem;
      overflow: auto;
    }

    li {
      display: flex;
      align-items: center;
      gap: var(--qx-space-2);
      min-height: 1.5rem;
      font-size: var(--qx-type-small);
      font-variant-numeric: tabular-nums;
    }

    i {
      flex: none;
      width: 0.5rem;
      height: 0.5rem;
      border-radius: 2px;
    }

    li span {
      flex: 1;
      overflow: hidden;
      color: var(--qx-text-muted);
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    b {
      font-weight: 500;
    }

    em {
      width: 2.5rem;
      color: var(--qx-text-muted);
      font-style: normal;
      text-align: end;
    }
  `,
})
export class StatusRingComponent {
  /**
   * A status may occur only once, because arcs and list entries are tracked by it. `pct` is a
   * fraction from 0 to 1; where the fractions add up to less than 1, the ground circle shows
   * through.
   */
  readonly shares = input.required<readonly StatusShare[]>();
  protected readonly tooltip = inject(ChartTooltip);

  protected readonly radius = RADIUS;
  protected readonly round = ROUND;
  protected readonly nameOf = statusText;
  /**
   * Adds up the counts, so it is 0 for an empty list.
   */
  protected readonly total = computed(() =>
    this.shares().reduce((total, { count }) => total + count, 0),
  );
  /**
   * Each arc starts at the sum of the lengths before it. Shares of 0.5 and 0.25 give lengths of
   * about 188.5 and 94.2, starting at 0 and 188.5. The template negates the start, as a negative
   * dash offset moves the piece forward, and the turned SVG lets the first one begin at the top.
   */
  protected readonly arcs = computed(() => {
    let start = 0;
    return this.shares().map((share) => {
      const length = share.pct * ROUND;
      start += length;
      // The sum already includes this arc, so its own length is taken off again.
      return { share, length, start: start - length };
    });
  });

  /**
   * Each share is rounded by itself, so the list need not add up to 100%: three equal shares show
   * 33% each.
   */
  protected percent({ pct }: StatusShare): string {
    return `${Math.round(pct * 100)}%`;
  }

  protected showDonutTooltip(event: MouseEvent, share: StatusShare): void {
    // Named by the same function as in the list, so ring and list use the same words.
    this.tooltip.showTooltip(event, statusText(share.status), [
      { label: 'Tasks', value: share.count, color: share.color },
      { label: 'Share', value: this.percent(share), color: 'var(--qx-text-muted)' },
    ]);
  }
}
