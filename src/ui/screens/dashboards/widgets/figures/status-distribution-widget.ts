/*
 * Shows how a total is divided among statuses, as one bar with a list of names and amounts below.
 * The rows become shares through the same function as in the pie, but here each share is drawn,
 * without folding small ones together. The total and the segments are derived from these shares,
 * and bar and list use the same segments, so their colours match.
 */
import { Component, computed, inject } from '@angular/core';

import { formatValue } from '#shared/dashboards/format-value';

import { CurrentLook } from '../charts/current-look';
import { shares } from '../charts/pie-options';
import { statusColors, statusLabel } from '../status-colors';
import { WidgetView } from '../widget-view';

/** The share of each status in one bar. */
@Component({
  selector: 'qx-status-distribution-widget',
  template: `
    <span class="total">{{ text(total()) }} Total</span>
    <div class="bar">
      @for (segment of segments(); track $index) {
        <i
          [style.width.%]="segment.percent"
          [style.background]="segment.color"
          [title]="segment.name + ': ' + text(segment.value) + ' (' + segment.percent + '%)'"
        ></i>
      }
    </div>
    <ul>
      @for (segment of segments(); track $index) {
        <li>
          <i [style.background]="segment.color"></i>
          <span>{{ statusLabel(segment.name) }}</span>
          <b>{{ text(segment.value) }}</b>
        </li>
      }
    </ul>
  `,
  styles: `
    :host {
      display: grid;
      align-content: safe center;
      gap: var(--qx-space-2);
      min-height: 100%;
      font-size: var(--qx-type-small);
      font-variant-numeric: tabular-nums;
    }

    .total {
      color: var(--qx-text-muted);
      text-align: end;
    }

    .bar {
      display: flex;
      height: 10px;
      border-radius: var(--qx-radius-round);
      background: var(--qx-surface-3);
      overflow: hidden;
    }

    ul {
      display: flex;
      flex-wrap: wrap;
      gap: var(--qx-space-1) var(--qx-space-4);
      padding: 0;
      list-style: none;
    }

    li {
      display: flex;
      align-items: center;
      gap: var(--qx-space-1);
    }

    li i {
      width: 0.5rem;
      height: 0.5rem;
      border-radius: var(--qx-radius-round);
    }

    li span {
      color: var(--qx-text-muted);
    }

    b {
      font-weight: 600;
    }
  `,
})
export class StatusDistributionWidgetComponent extends WidgetView {
  private readonly current = inject(CurrentLook);
  /**
   * Rows without a status are named "Unknown". What the widget's limit left out arrives as one
   * more share and counts towards the total.
   */
  private readonly shares = computed(() => shares(this.data(), 'Unknown'));

  protected readonly statusLabel = statusLabel;
  /**
   * Without a format for the widget, numbers follow the user's locale. Total, tooltips and list
   * all go through here and so look alike.
   */
  protected text(value: number): string {
    const format = this.widget().displayOptions.valueFormatting;
    return format ? formatValue(value, format) : value.toLocaleString();
  }

  /**
   * The base of all percentages; it is 0 when there are no shares.
   */
  protected readonly total = computed(() =>
    this.shares().reduce((sum, { value }) => sum + value, 0),
  );
  protected readonly segments = computed(() => {
    const all = this.shares();
    const { palette } = this.current.look();
    // Colours are asked for with all names at once, in the order of the shares, so that they can
    // be matched by index below.
    const colors = statusColors(all.map(({ name }) => name));
    // A total of 0 is replaced by 1 in the division, which gives widths of 0 instead of NaN.
    // Percentages are rounded one by one and needn't add up to 100: three equal shares get 33
    // each. Where there is no status colour the palette is used, starting over when it runs out,
    // so with five colours the sixth share has the first again.
    return all.map((share, index) => ({
      ...share,
      percent: Math.round((share.value / (this.total() || 1)) * 100),
      color: colors?.[index] ?? palette[index % palette.length],
    }));
  });
}
