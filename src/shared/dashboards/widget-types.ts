import type { WidgetLayout } from '#shared/dashboards/definition';

/** Columns of the grid on which widgets lie; its rows have no end. */
export const GRID_COLUMNS = 12;

/** The types of widgets, each with the title of a new one. */
export const WIDGET_TITLES = {
  kpi: 'Metric Card',
  kpi_grid: 'KPI Summary Grid',
  line_chart: 'Trend Over Time',
  area_chart: 'Volume & Capacity',
  bar_chart: 'Category Comparison',
  combo_chart: 'Performance & Margin',
  pie_donut: 'Distribution Breakdown',
  table: 'Data Records',
  list: 'Activity Feed',
  timeline: 'Recent Events',
  progress: 'Target Goal',
  status_distribution: 'Status Breakdown',
  action_bar: 'Quick Actions',
  markdown: 'Notes & Documentation',
  gauge: 'Target Gauge',
  funnel: 'Stage Funnel',
  heatmap: 'Activity Heatmap',
} as const;

export type WidgetType = keyof typeof WIDGET_TITLES;

type Size = Omit<WidgetLayout, 'x' | 'y'>;

const CHART_SIZE: Size = { w: 6, h: 4, minW: 3, minH: 2, maxW: 12, maxH: 12 };

const SIZES: Readonly<Record<WidgetType, Size>> = {
  kpi: { w: 3, h: 2, minW: 2, minH: 1, maxW: 12, maxH: 6 },
  kpi_grid: { w: 6, h: 2, minW: 3, minH: 2, maxW: 12, maxH: 8 },
  line_chart: CHART_SIZE,
  area_chart: CHART_SIZE,
  bar_chart: CHART_SIZE,
  combo_chart: CHART_SIZE,
  pie_donut: { w: 4, h: 4, minW: 3, minH: 2, maxW: 12, maxH: 12 },
  table: { w: 12, h: 5, minW: 4, minH: 2, maxW: 12, maxH: 12 },
  list: CHART_SIZE,
  timeline: CHART_SIZE,
  progress: { w: 4, h: 2, minW: 2, minH: 1, maxW: 12, maxH: 6 },
  status_distribution: { w: 6, h: 2, minW: 3, minH: 1, maxW: 12, maxH: 6 },
  action_bar: { w: 12, h: 1, minW: 3, minH: 1, maxW: 12, maxH: 3 },
  markdown: { w: 4, h: 3, minW: 2, minH: 1, maxW: 12, maxH: 12 },
  gauge: { w: 3, h: 3, minW: 2, minH: 2, maxW: 6, maxH: 8 },
  funnel: { w: 4, h: 4, minW: 3, minH: 3, maxW: 12, maxH: 12 },
  heatmap: { w: 6, h: 4, minW: 4, minH: 3, maxW: 12, maxH: 12 },
};

const isWidgetType = (type: string): type is WidgetType => Object.hasOwn(WIDGET_TITLES, type);

/** Place and size of a new widget. Types of other versions get a small one. */
export const getDefaultWidgetLayout = (type: string): WidgetLayout => ({
  x: 0,
  y: 0,
  ...SIZES[isWidgetType(type) ? type : 'markdown'],
});

export const defaultWidgetTitle = (type: string): string =>
  isWidgetType(type) ? WIDGET_TITLES[type] : 'New Widget';
