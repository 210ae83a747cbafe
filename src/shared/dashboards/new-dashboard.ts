/*
 * Builds the definitions that a dashboard and a widget start from, with all settings filled in. A
 * dashboard starts with one section and no widgets; a widget joins a section only when the caller
 * passes its id. Nothing is stored here: the functions return plain objects and leave it to the
 * caller to put a widget into a dashboard.
 */
import {
  CURRENT_DASHBOARD_SCHEMA_VERSION,
  type DashboardDefinition,
  type DashboardWidget,
  PRESET_LIMIT,
} from '#shared/dashboards/definition';
import { defaultWidgetTitle, getDefaultWidgetLayout } from '#shared/dashboards/widget-types';

export const newDashboardId = (): string => newId('dash');

/**
 * The time keeps ids of different moments apart, and up to five random characters those of the
 * same millisecond. The slice skips the leading "0." of the random number.
 */
const newId = (kind: 'dash' | 'widget') =>
  `${kind}-${Date.now()}-${Math.random().toString(36).slice(2, 7)}`;

export function createDefaultDashboard(name = 'New Dashboard'): DashboardDefinition {
  // Read once, so that both timestamps and the section id name the same moment.
  const time = new Date();
  return {
    id: newDashboardId(),
    schemaVersion: CURRENT_DASHBOARD_SCHEMA_VERSION,
    name,
    description: '',
    category: 'General',
    tags: [],
    refreshInterval: 0,
    filterLayout: 'bar',
    filterMode: 'live',
    globalFilters: [],
    sections: [
      {
        id: `sec-${time.getTime()}`,
        title: 'Overview',
        description: 'Key metrics and trends',
        collapsed: false,
        order: 0,
      },
    ],
    widgets: [],
    createdAt: time.toISOString(),
    updatedAt: time.toISOString(),
  };
}

/** A new widget, which counts the tasks by their status. */
export const createDefaultWidget = (
  type: string,
  title?: string,
  sectionId?: string,
): DashboardWidget => ({
  id: newId('widget'),
  type,
  title: title || defaultWidgetTitle(type),
  subtitle: '',
  sectionId,
  layout: getDefaultWidgetLayout(type),
  dataSource: {
    sourceType: 'internal',
    connectorId: 'tasks',
    operation: 'list',
    parameters: {},
  },
  query: {
    metricFields: [{ field: 'id', aggregation: 'count', alias: 'total' }],
    calculatedFormulas: [],
    dimensionFields: [{ field: 'status', alias: 'status' }],
    filters: [],
    sort: [],
    limit: PRESET_LIMIT,
    offset: 0,
  },
  displayOptions: {
    chartSmooth: true,
    chartShowLegend: true,
    chartShowCrosshair: true,
    kpiShowSparkline: true,
    markdownContent: '### Dashboard Note\nWrite notes, operational instructions, or SLAs here.',
  },
  actions: [],
  filterBindings: [],
});
