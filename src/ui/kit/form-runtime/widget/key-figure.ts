/*
 * Shows one number with its unit, next to a small line of its history and a badge for the change
 * in percent. The configuration gives the number and may give the history; otherwise the field's
 * own value serves as the series if it is a list. The geometry is computed once per change of the
 * inputs, and the template takes the badge, the line and the filled area from that one result.
 */
import { Component, computed, input } from '@angular/core';

import type { MicroWidgetConfig } from '#shared/forms/widget-config';

import { IconComponent } from '../../icon/icon';
import { computeSparkline } from './sparkline';

/**
 * Counts the figures made so far. Ids hold for the whole document, so with a shared id the areas
 * of several figures would all refer to the same gradient.
 */
let instances = 0;

/** A number with its unit, its course and its change. */
@Component({
  selector: 'qx-key-figure',
  imports: [IconComponent],
  host: { '[class]': "'tone-' + (config().tone || 'info')" },
  template: `
    @let line = sparklineGeometry();
    <div>
      <span class="qx-hint">{{ config().metricLabel }}</span>
      <p>
        <strong>{{ figure() }}</strong>
        @if (line.deltaPercent !== 0) {
          <span
            class="qx-badge"
            [class]="line.trend === 'up' ? 'qx-tone-success' : 'qx-tone-danger'"
          >
            <qx-icon [name]="line.trend === 'up' ? 'arrow-up' : 'arrow-down'" [size]="12" />
            {{ line.deltaPercent > 0 ? '+' : '' }}{{ line.deltaPercent }}%
          </span>
        }
      </p>
    </div>
    <svg viewBox="0 0 140 42" width="140" height="42" aria-hidden="true">
      <linearGradient x1="0" y1="0" x2="0" y2="1" [id]="gradient">
        <stop offset="0" stop-color="currentColor" stop-opacity="0.28" />
        <stop offset="1" stop-color="currentColor" stop-opacity="0" />
      </linearGradient>
      <path [attr.d]="line.areaPath" [attr.fill]="'url(#' + gradient + ')'" />
      <path class="line" [attr.d]="line.linePath" />
    </svg>
  `,
  styles: `
    :host {
      --tone: var(--qx-data-info);

      display: flex;
      flex-wrap: wrap;
      gap: var(--qx-space-3) var(--qx-space-6);
      align-items: end;
      justify-content: space-between;
    }

    :host(.tone-success) {
      --tone: var(--qx-data-success);
    }

    :host(.tone-warning) {
      --tone: var(--qx-data-warning);
    }

    :host(.tone-danger) {
      --tone: var(--qx-data-danger);
    }

    p {
      display: flex;
      gap: var(--qx-space-2);
      align-items: center;
    }

    strong {
      font-size: var(--qx-type-heading);
      font-weight: 600;
      font-variant-numeric: tabular-nums;
    }

    svg {
      color: var(--tone);
    }

    .line {
      fill: none;
      stroke: currentColor;
      stroke-linecap: round;
      stroke-linejoin: round;
      stroke-width: 1.75;
    }
  `,
})
export class KeyFigureComponent {
  readonly config = input.required<MicroWidgetConfig>();
  readonly data = input<unknown>();

  protected readonly gradient = `qx-key-figure-${++instances}`;
  /**
   * Only a missing number becomes a dash; 0 is shown as a number. The digits are grouped as the
   * reader's locale does it, so 1234 with the unit `kg` can read `1,234 kg`.
   */
  protected readonly figure = computed(() => {
    const { currentValue, unit } = this.config();
    if (currentValue === undefined) return '–';
    return `${currentValue.toLocaleString()}${unit ? ` ${unit}` : ''}`;
  });
  protected readonly sparklineGeometry = computed(() => {
    const data = this.data();
    // An empty history still wins over the data, because `??` passes on only null and undefined.
    // Without any series the line is drawn flat.
    const series = this.config().historyPoints ?? (Array.isArray(data) ? data : []);
    // Texts such as `"3"` count as numbers, and what gives no finite number is dropped, with the
    // remaining points spread evenly. The size must match the viewBox in the template.
    return computeSparkline(series.map(Number).filter(Number.isFinite), 140, 42);
  });
}
