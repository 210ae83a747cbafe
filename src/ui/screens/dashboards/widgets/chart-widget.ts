/*
 * Picks the drawing function for the widget's type and passes its options to the chart component.
 * The options are computed from the widget, its data, the current look and the measured width, so
 * a change in any of these draws anew. The width itself comes back from the chart, which closes a
 * loop: the first drawing happens before it is known. Clicks on points are turned into records and
 * handed to the host.
 */
import { Component, computed, inject, signal } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import type { IconName } from '../../../kit/icon/icons';
import { pointAction } from './actions-of';
import { barOptions } from './charts/bar-options';
import { ChartComponent } from './charts/chart';
import type { ChartKind } from './charts/chart-look';
import { comboOptions } from './charts/combo-options';
import { CurrentLook } from './charts/current-look';
import { funnelOptions } from './charts/funnel-options';
import { gaugeOptions } from './charts/gauge-options';
import { heatmapOptions } from './charts/heatmap-options';
import { lineOptions } from './charts/line-options';
import { pieOptions } from './charts/pie-options';
import { type ChartPoint, pointToRow } from './charts/point-to-row';
import { accentColor } from './status-colors';
import { WidgetView } from './widget-view';

interface Chart {
  /**
   * Shown only in place of the chart, when there is nothing to draw.
   */
  readonly icon: IconName;
  /**
   * Returns undefined when the data gives no chart, which brings up the notice.
   */
  readonly draw: ChartKind;
}

/**
 * Line and area charts share one function, which has to tell them apart by the widget it receives.
 * A type missing here gets no chart, just the notice with the default icon.
 */
const CHARTS = new Map<string, Chart>([
  ['line_chart', { icon: 'chart', draw: lineOptions }],
  ['area_chart', { icon: 'chart', draw: lineOptions }],
  ['bar_chart', { icon: 'chart', draw: barOptions }],
  ['combo_chart', { icon: 'chart', draw: comboOptions }],
  ['pie_donut', { icon: 'pie-chart', draw: pieOptions }],
  ['funnel', { icon: 'filter', draw: funnelOptions }],
  ['heatmap', { icon: 'grid', draw: heatmapOptions }],
  ['gauge', { icon: 'activity', draw: gaugeOptions }],
]);

/**
 * Width of the chart below which it counts as narrow: 439 does, 440 doesn't.
 */
const NARROW = 440;
/** Cells of a heatmap from which on the page would feel each of them. */
const MANY_SHAPES = 2000;

/** Draws all types of charts. What differs between them is in the functions of `charts`. */
@Component({
  selector: 'qx-chart-widget',
  imports: [ChartComponent, IconComponent],
  template: `
    @if (options(); as options) {
      <qx-chart
        [options]="options"
        [label]="widget().title"
        [asPixels]="isLarge()"
        [clickable]="isClickable()"
        (pointClick)="onPoint($event)"
        (widthChange)="width.set($event)"
      />
    } @else {
      <p>
        <qx-icon [name]="chart()?.icon ?? 'chart'" [size]="18" />
        No data for the current filters
      </p>
    }
  `,
  styles: `
    :host {
      display: block;
      height: 100%;
      overflow: hidden;
    }

    p {
      display: grid;
      place-content: center;
      justify-items: center;
      gap: var(--qx-space-2);
      height: 100%;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
      text-align: center;
    }
  `,
})
export class ChartWidgetComponent extends WidgetView {
  private readonly current = inject(CurrentLook);

  protected readonly width = signal(0);
  /**
   * A width of 0 means not measured yet and counts as wide.
   */
  private readonly isNarrow = computed(() => this.width() > 0 && this.width() < NARROW);
  /**
   * The widget's accent takes the place of the first color alone. The look and its palette are
   * copied, because the original comes from a shared service and must not change for other charts.
   */
  private readonly look = computed(() => {
    const look = this.current.look();
    const accent = accentColor(this.widget().displayOptions.colorTheme);
    return accent ? { ...look, palette: [accent, ...look.palette.slice(1)] } : look;
  });
  protected readonly chart = computed(() => CHARTS.get(this.widget().type));
  protected readonly options = computed(() =>
    this.chart()?.draw({
      widget: this.widget(),
      data: this.data(),
      look: this.look(),
      isNarrow: this.isNarrow(),
    }),
  );
  /**
   * Follows the same choice of action as the host's point method, so a chart looks clickable only
   * if a click leads to something.
   */
  protected readonly isClickable = computed(() => pointAction(this.widget()) !== undefined);
  /**
   * Needs a second dimension as well as the many rows: a series of 3000 rows over one dimension
   * stays false. Exactly 2000 rows are not yet large.
   */
  protected readonly isLarge = computed(() => {
    const data = this.data();
    return data?.type === 'series' && data.dimensions.length > 1 && data.rows.length > MANY_SHAPES;
  });

  protected onPoint(point: ChartPoint): void {
    // Read at the time of the click. Only a series has groups that a point can be traced back to.
    const data = this.data();
    if (data?.type === 'series') this.clicks.point(pointToRow(data, point));
  }
}
