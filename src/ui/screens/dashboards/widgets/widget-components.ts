import type { Type } from '@angular/core';

import type { WidgetType } from '#shared/dashboards/widget-types';

import { ActionBarWidgetComponent } from './action-bar-widget';
import { ChartWidgetComponent } from './chart-widget';
import { KpiWidgetComponent } from './kpi-widget';
import { MarkdownWidgetComponent } from './markdown-widget';
import { TableWidgetComponent } from './table-widget';
import type { WidgetView } from './widget-view';

/** What draws each type of widget. A type without a picture of its own shows its figures. */
const COMPONENTS: Readonly<Record<WidgetType, Type<WidgetView>>> = {
  kpi: KpiWidgetComponent,
  kpi_grid: KpiWidgetComponent,
  progress: KpiWidgetComponent,
  gauge: ChartWidgetComponent,
  line_chart: ChartWidgetComponent,
  area_chart: ChartWidgetComponent,
  bar_chart: ChartWidgetComponent,
  combo_chart: ChartWidgetComponent,
  pie_donut: ChartWidgetComponent,
  status_distribution: TableWidgetComponent,
  funnel: ChartWidgetComponent,
  heatmap: ChartWidgetComponent,
  table: TableWidgetComponent,
  list: TableWidgetComponent,
  timeline: TableWidgetComponent,
  action_bar: ActionBarWidgetComponent,
  markdown: MarkdownWidgetComponent,
};

/** Nothing for the types of other versions. */
export const widgetComponent = (type: string): Type<WidgetView> | undefined =>
  new Map<string, Type<WidgetView>>(Object.entries(COMPONENTS)).get(type);
