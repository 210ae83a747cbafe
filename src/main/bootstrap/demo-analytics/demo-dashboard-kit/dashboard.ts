import {
  CURRENT_DASHBOARD_SCHEMA_VERSION,
  type DashboardDefinition,
  type DashboardWidget,
  type FilterBinding,
  type GlobalFilter,
  type WidgetDataSource,
  type WidgetDisplayOptions,
  type WidgetQuery,
} from '#shared/dashboards/definition';
import { getDefaultWidgetLayout, type WidgetType } from '#shared/dashboards/widget-types';

import { sql } from './sources';

/** What is said about a dashboard beside its widgets. */
export interface DashboardMeta {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly category: string;
  readonly tags: readonly string[];
  /** Seconds; unset, the dashboard is read again only by hand. */
  readonly refreshInterval?: number;
  readonly filters?: readonly GlobalFilter[];
  readonly showInDashboardList?: boolean;
}

/** A widget without its place. Of its query, only what differs from an empty one. */
export interface WidgetSpec {
  readonly id: string;
  readonly type: WidgetType;
  readonly title: string;
  readonly subtitle?: string;
  /** In columns and rows of the grid. */
  readonly w: number;
  readonly h: number;
  /** Action bars and texts need none. */
  readonly source?: WidgetDataSource;
  readonly query?: Partial<Omit<WidgetQuery, 'offset'>>;
  readonly display?: WidgetDisplayOptions;
  readonly bindings?: readonly FilterBinding[];
}

/** Columns from left to right, each a widget or several below each other. */
export type WidgetRow = readonly (WidgetSpec | readonly WidgetSpec[])[];

const SECTION_ID = 'sec-main';
const NO_SOURCE = sql('SELECT 1');

/** A dashboard of one section, in which the rows lie below each other. */
export function dashboard(meta: DashboardMeta, rows: readonly WidgetRow[]): DashboardDefinition {
  const time = new Date().toISOString();
  const { id, name, description, category, tags, showInDashboardList = true } = meta;
  return {
    id,
    schemaVersion: CURRENT_DASHBOARD_SCHEMA_VERSION,
    name,
    description,
    category,
    tags,
    refreshInterval: meta.refreshInterval ?? 0,
    filterLayout: 'bar',
    filterMode: 'live',
    globalFilters: meta.filters ?? [],
    sections: [
      {
        id: SECTION_ID,
        title: 'Overview',
        description: '',
        collapsed: false,
        order: 0,
        hideHeader: true,
      },
    ],
    widgets: grid(rows),
    showInDashboardList,
    createdAt: time,
    updatedAt: time,
  };
}

/** Places widgets row by row, each row below the tallest column of the one before. */
export function grid(rows: readonly WidgetRow[]): DashboardWidget[] {
  const placed: DashboardWidget[] = [];
  let top = 0;
  for (const row of rows) {
    let x = 0;
    let bottom = top;
    for (const column of row) {
      const stack = 'id' in column ? [column] : column;
      let y = top;
      for (const spec of stack) {
        placed.push(place(spec, x, y));
        y += spec.h;
      }
      x += stack[0]?.w ?? 0;
      bottom = Math.max(bottom, y);
    }
    top = bottom;
  }
  return placed;
}

export const place = (spec: WidgetSpec, x: number, y: number): DashboardWidget => ({
  id: spec.id,
  type: spec.type,
  title: spec.title,
  subtitle: spec.subtitle ?? '',
  sectionId: SECTION_ID,
  layout: { ...getDefaultWidgetLayout(spec.type), x, y, w: spec.w, h: spec.h },
  dataSource: spec.source ?? NO_SOURCE,
  query: {
    metricFields: [],
    dimensionFields: [],
    calculatedFormulas: [],
    filters: [],
    sort: [],
    limit: 500,
    offset: 0,
    ...spec.query,
  },
  displayOptions: spec.display ?? {},
  actions: [],
  filterBindings: spec.bindings ?? [],
});
