/*
 * Shows either the one value of a scalar result under the widget's title or, for the type
 * `kpi_grid`, each of its metrics under its own label. Both cases go through the same helper, so a
 * figure has the same format and threshold rules in either. The grid of the styles places as many
 * figures side by side as fit.
 */
import { Component, computed } from '@angular/core';

import { formatValue } from '#shared/dashboards/format-value';
import { matchThreshold } from '#shared/dashboards/threshold';

import { WidgetView } from './widget-view';

/** One number, or a few, large enough to be read from afar. */
@Component({
  selector: 'qx-kpi-widget',
  template: `
    @for (figure of figures(); track $index) {
      <div class="figure">
        <span class="label" [title]="figure.label">{{ figure.label }}</span>
        <span class="value">
          {{ figure.value }}
          @if (figure.rule?.badgeLabel; as label) {
            <span class="qx-badge qx-tone-{{ figure.rule?.statusVariant }}">{{ label }}</span>
          }
        </span>
      </div>
    }
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(8rem, 100%), 1fr));
      align-content: center;
      gap: var(--qx-space-4);
      min-height: 100%;
    }

    .figure {
      display: grid;
      gap: var(--qx-space-1);
      min-width: 0;
    }

    .label {
      overflow: hidden;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    .value {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: 0 var(--qx-space-2);
      font-size: var(--qx-type-display);
      font-weight: 600;
      font-variant-numeric: tabular-nums;
      letter-spacing: -0.02em;
      line-height: 1.2;
      overflow-wrap: anywhere;
    }
  `,
})
export class KpiWidgetComponent extends WidgetView {
  protected readonly figures = computed(() => {
    const { type, title, displayOptions } = this.widget();
    const data = this.data();
    // Other types of data are treated like none, so nothing below needs to check the type again.
    const scalar = data?.type === 'scalar' ? data : undefined;
    // The rule is matched against the raw value and not its formatted text. In a grid the widget's
    // thresholds apply to each metric by itself, so one figure can carry a badge while its
    // neighbour has none.
    const figure = (label: string, value: unknown) => ({
      label,
      value: formatValue(value, displayOptions.valueFormatting),
      rule: matchThreshold(value, displayOptions.thresholds),
    });
    // A single figure is there even before data arrives, with whatever `formatValue` makes of
    // undefined, so the title stays visible. A grid without data has no figures at all.
    if (type !== 'kpi_grid') return [figure(title, scalar?.value)];
    return (scalar?.metrics ?? []).map(({ label, value }) => figure(label, value));
  });
}
