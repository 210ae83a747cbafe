import type { Type } from '@angular/core';

import type { WidgetType } from '#shared/dashboards/widget-types';

import { ActionBarWidgetComponent } from './action-bar-widget';
import { ChartWidgetComponent } from './chart-widget';
import { FeedWidgetComponent } from './feed-widget';
import { KpiGridWidgetComponent } from './figures/kpi-grid-widget';
import { KpiWidgetComponent } from './figures/kpi-widget';
import { ProgressWidgetComponent } from './figures/progress-widget';
import { StatusDistributionWidgetComponent } from './figures/status-distribution-widget';
import { MarkdownWidgetComponent } from './markdown-widget';
import { TableWidgetComponent } from './table/table-widget';
import type { WidgetView } from './widget-view';

/** What draws each type of widget. */
const COMPONENTS: Readonly<Record<WidgetType, Type<WidgetView>>> = {
  kpi: KpiWidgetComponent,
  kpi_grid: KpiGridWidgetComponent,
  progress: ProgressWidgetComponent,
  gauge: ChartWidgetComponent,
  line_chart: ChartWidgetComponent,
  area_chart: ChartWidgetComponent,
  bar_chart: ChartWidgetComponent,
  combo_chart: ChartWidgetComponent,
  pie_donut: ChartWidgetComponent,
  status_distribution: StatusDistributionWidgetComponent,
  funnel: ChartWidgetComponent,
  heatmap: ChartWidgetComponent,
  table: TableWidgetComponent,
  list: FeedWidgetComponent,
  timeline: FeedWidgetComponent,
  action_bar: ActionBarWidgetComponent,
  markdown: MarkdownWidgetComponent,
};

/** Nothing for the types of other versions. */
export const widgetComponent = (type: string): Type<WidgetView> | undefined =>
  new Map<string, Type<WidgetView>>(Object.entries(COMPONENTS)).get(type);
