/*
 * Shows the metrics of a scalar result as cells with a label and a number, all formatted by the
 * widget's one value format. The grid asks for two columns, or three from five metrics on, and the
 * styles let it use fewer when cells would become too narrow. Without figures a message takes the
 * place of the cells.
 */
import { Component, computed } from '@angular/core';

import { formatValue } from '#shared/dashboards/format-value';
import { isBlank } from '#shared/dashboards/record-value';

import { WidgetView } from '../widget-view';

/** Several numbers of one source side by side. */
@Component({
  selector: 'qx-kpi-grid-widget',
  template: `
    @for (metric of metrics(); track metric.key) {
      <div>
        <span [title]="metric.label">{{ metric.label }}</span>
        <b [title]="format(metric.value)">{{ format(metric.value) }}</b>
      </div>
    } @empty {
      <p>No figures for the current filters</p>
    }
  `,
  styles: `
    /* As many columns as asked for, and fewer where they would be narrower than a number. */
    :host {
      display: grid;
      grid-template-columns: repeat(
        auto-fill,
        minmax(max(130px, 100% / var(--columns) - var(--qx-space-4)), 1fr)
      );
      align-content: safe center;
      gap: var(--qx-space-2) var(--qx-space-4);
      min-height: 100%;
    }

    /* Two lines of cells fit into the smallest widget. */
    div {
      display: grid;
      min-width: 0;
      line-height: 1.2;
    }

    :is(span, b) {
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    span {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    b {
      font-size: var(--qx-type-heading);
      font-weight: 600;
      font-variant-numeric: tabular-nums;
    }

    p {
      grid-column: 1 / -1;
      color: var(--qx-text-muted);
      text-align: center;
    }
  `,
  host: { '[style.--columns]': 'metrics().length >= 5 ? 3 : 2' },
})
export class KpiGridWidgetComponent extends WidgetView {
  /**
   * Tries the listed metrics first, then the single value, and otherwise returns an empty list,
   * which brings up the message. Data that isn't scalar, as before the first result, is treated as
   * having no figures.
   */
  protected readonly metrics = computed(() => {
    const data = this.data();
    if (data?.type !== 'scalar') return [];
    if (data.metrics.length > 0) return data.metrics;
    if (isBlank(data.value)) return [];
    // A result with just a value becomes one cell named after the widget. Its key needs to be
    // unique only within this list, where it stands alone.
    return [{ key: 'value', label: this.widget().title || 'Value', value: data.value }];
  });

  /**
   * Used for the text and its tooltip alike, so a number cut off by the cell can be read in full.
   */
  protected format(value: unknown): string {
    return formatValue(value, this.widget().displayOptions.valueFormatting);
  }
}
