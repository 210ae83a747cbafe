/*
 * Turns a value of unknown shape, such as parsed JSON, into a dashboard definition.
 * normalizeDashboard walks down from the top: it hands each section, filter and widget to a
 * function of its own, and a widget passes its layout, data source and query further on. At the
 * bottom, small readers return undefined for a value of the wrong type, and the caller then puts
 * in the default. Each object is built field by field, which is how unknown fields get lost.
 * Values that are passed on whole, such as display options and parameters, remain the same objects
 * as in the input.
 */
import {
  CURRENT_DASHBOARD_SCHEMA_VERSION,
  type DashboardDefinition,
  type DashboardSection,
  type DashboardWidget,
  type GlobalFilter,
  PRESET_LIMIT,
  type WidgetDataSource,
  type WidgetLayout,
  type WidgetQuery,
} from '#shared/dashboards/definition';
import { createDefaultDashboard } from '#shared/dashboards/new-dashboard';
import { recordsOf, valueText } from '#shared/dashboards/record-value';
import { getDefaultWidgetLayout, GRID_COLUMNS } from '#shared/dashboards/widget-types';
import { oneOf } from '#shared/one-of';

/**
 * A complete definition made of any value: missing and mistyped fields take their defaults, widgets
 * get sizes that fit the grid, and fields that a definition does not have are dropped.
 */
export function normalizeDashboard(raw: unknown): DashboardDefinition {
  // An array gets past this check. As it has none of the fields, it becomes an "Untitled
  // Dashboard" with the default section.
  if (typeof raw !== 'object' || raw === null) return createDefaultDashboard();
  // Any value can be read like this, so that a wrong one has no fields instead of failing.
  const given = Object(raw);
  // One moment for the id and both timestamps, so that a definition without any of them agrees
  // with itself.
  const time = new Date();
  const sections = listOf(given.sections).map(normalizeSection);
  // The choice of operator matters below: "||" also replaces an empty text, which an id must not
  // be, while "??" keeps it, so that a name or description may be empty. Spreading false adds
  // nothing, so the two optional flags are absent, and not undefined, unless they are given
  // properly.
  return {
    id: textOf(given.id) || `dash-${time.getTime()}`,
    schemaVersion: numberOf(given.schemaVersion) ?? CURRENT_DASHBOARD_SCHEMA_VERSION,
    name: textOf(given.name) ?? 'Untitled Dashboard',
    description: textOf(given.description) ?? '',
    category: textOf(given.category) ?? 'General',
    tags: listOf(given.tags).filter((tag) => typeof tag === 'string'),
    refreshInterval: numberOf(given.refreshInterval) ?? 0,
    filterLayout: oneOf(given.filterLayout, ['bar', 'search_grid'], 'bar'),
    filterMode: oneOf(given.filterMode, ['live', 'manual'], 'live'),
    globalFilters: listOf(given.globalFilters).map(normalizeGlobalFilter),
    sections: sections.length > 0 ? sections : [DEFAULT_SECTION],
    widgets: listOf(given.widgets).map(normalizeWidget),
    ...(typeof given.showInDashboardList === 'boolean' && {
      showInDashboardList: given.showInDashboardList,
    }),
    ...(given.fromMarketplace === true && { fromMarketplace: true }),
    createdAt: textOf(given.createdAt) ?? time.toISOString(),
    updatedAt: textOf(given.updatedAt) ?? time.toISOString(),
  };
}

/**
 * One object serves all definitions that come without sections, so copy it before changing it.
 */
const DEFAULT_SECTION: DashboardSection = {
  id: 'sec-default',
  title: 'Overview',
  description: '',
  collapsed: false,
  order: 0,
};

/**
 * The position fills the gaps: an empty second section gets the id "sec-1", the title "Section 2"
 * and the order 1. Object() turns null and undefined into an object without fields, so reading
 * from them does not fail.
 */
function normalizeSection(raw: unknown, position: number): DashboardSection {
  const given = Object(raw);
  return {
    id: textOf(given.id) ?? `sec-${position}`,
    title: textOf(given.title) ?? `Section ${position + 1}`,
    description: textOf(given.description) ?? '',
    collapsed: Boolean(given.collapsed),
    order: numberOf(given.order) ?? position,
    hideHeader: Boolean(given.hideHeader),
  };
}

/**
 * The default value is passed on unchecked, as its type depends on the control. Optional texts
 * stay undefined when missing.
 */
function normalizeGlobalFilter(raw: unknown, position: number): GlobalFilter {
  const given = Object(raw);
  return {
    id: textOf(given.id) ?? `filter-${position}`,
    key: textOf(given.key) ?? `key_${position}`,
    label: textOf(given.label) ?? `Filter ${position + 1}`,
    controlType: textOf(given.controlType) || 'select',
    placeholder: textOf(given.placeholder),
    defaultValue: given.defaultValue,
    options: recordsOf(given.options),
    dataSource: recordOf(given.dataSource),
    optionValueField: textOf(given.optionValueField),
    optionLabelField: textOf(given.optionLabelField),
  };
}

/**
 * The position is part of a generated id because several widgets are often normalized within one
 * millisecond. The type may be any text; it is settled first because the standard layout depends
 * on it.
 */
function normalizeWidget(raw: unknown, position: number): DashboardWidget {
  const given = Object(raw);
  const type = textOf(given.type) || 'kpi';
  return {
    id: textOf(given.id) || `widget-${Date.now()}-${position}`,
    type,
    title: textOf(given.title) ?? `Widget ${position + 1}`,
    subtitle: textOf(given.subtitle) ?? '',
    sectionId: textOf(given.sectionId),
    layout: normalizeLayout(given.layout, getDefaultWidgetLayout(type)),
    dataSource: normalizeDataSource(given.dataSource),
    query: normalizeQuery(given.query),
    displayOptions: recordOf(given.displayOptions) ?? {},
    actions: recordsOf(given.actions),
    filterBindings: recordsOf(given.filterBindings),
  };
}

function normalizeLayout(raw: unknown, standard: WidgetLayout): WidgetLayout {
  const given = Object(raw);
  const [w, minW, maxW] = normalizeExtent(
    [given.w, given.minW, given.maxW],
    [standard.w, standard.minW, standard.maxW],
  );
  const [h, minH, maxH] = normalizeExtent(
    [given.h, given.minH, given.maxH],
    [standard.h, standard.minH, standard.maxH],
  );
  return {
    x: Math.max(0, numberOf(given.x) ?? 0),
    y: Math.max(0, numberOf(given.y) ?? 0),
    w,
    h,
    minW,
    minH,
    maxW,
    maxH,
  };
}

/**
 * The order counts: normalizeExtent reads the standard values by their index.
 */
type Extent<T> = readonly [size: T, smallest: T, largest: T];

/** Where the limits cross, the smallest size wins. */
function normalizeExtent(given: Extent<unknown>, standard: Extent<number>): Extent<number> {
  const [size, smallest, largest] = given.map(numberOf);
  // The smallest size lies between 1 and the width of the grid, even if 0 or a negative number is
  // given.
  const min = Math.max(1, Math.min(GRID_COLUMNS, smallest ?? standard[1]));
  // A given limit is raised to the smallest size if it lies below it. The standard limit is taken
  // as it is and may still be lower than a given smallest size.
  const max = largest === undefined ? standard[2] : Math.max(min, Math.min(GRID_COLUMNS, largest));
  // The lower bound is applied last, and so it holds in that case too: with a size of 5, a
  // smallest size of 6 and a standard limit of 4, min gives 4 and max then gives 6.
  return [Math.max(min, Math.min(max, size ?? standard[0])), min, max];
}

/**
 * Fields are read regardless of the source type, so a definition keeps, for example, its SQL text
 * along with a request URL. An empty connector name, JSON mode or request method counts as
 * missing.
 */
export function normalizeDataSource(raw: unknown): WidgetDataSource {
  const given = Object(raw);
  const { recordShape } = given;
  return {
    sourceType: textOf(given.sourceType) || 'internal',
    connectorId: textOf(given.connectorId) ?? 'tasks',
    connectorName: textOf(given.connectorName)?.trim() || undefined,
    operation: textOf(given.operation) ?? 'list',
    parameters: recordOf(given.parameters) ?? {},
    sqlQuery: textOf(given.sqlQuery),
    connectionId: textOf(given.connectionId),
    databasePath: textOf(given.databasePath),
    jsonMode: textOf(given.jsonMode) || undefined,
    requestUrl: textOf(given.requestUrl),
    requestMethod: textOf(given.requestMethod) || undefined,
    requestHeaders: recordOf(given.requestHeaders),
    rawJson: textOf(given.rawJson),
    filePath: textOf(given.filePath),
    jsonPath: textOf(given.jsonPath),
    sheetColumns: Array.isArray(given.sheetColumns) ? given.sheetColumns.map(valueText) : undefined,
    recordShape: recordShape === 'entries' || recordShape === 'columns' ? recordShape : undefined,
  };
}

/**
 * Only a missing or mistyped list of metrics is replaced by a count. An empty list is a choice and
 * stays empty, as for widgets that compute nothing.
 */
export function normalizeQuery(raw: unknown): WidgetQuery {
  const given = Object(raw);
  return {
    metricFields: Array.isArray(given.metricFields)
      ? recordsOf(given.metricFields)
      : [{ field: 'id', aggregation: 'count' }],
    calculatedFormulas: recordsOf(given.calculatedFormulas),
    dimensionFields: recordsOf(given.dimensionFields),
    filters: recordsOf(given.filters),
    sort: recordsOf(given.sort),
    limit: numberOf(given.limit) ?? PRESET_LIMIT,
    offset: numberOf(given.offset) ?? 0,
  };
}

/**
 * An empty text is returned as it is; callers that do not want one use "||".
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined);
/**
 * Numbers written as text, such as "5", are not converted and count as missing, like NaN and
 * Infinity. A 0 is kept, since callers use "??".
 */
const numberOf = (value: unknown) => (Number.isFinite(value) ? Number(value) : undefined);
/**
 * The entries can still be anything, so those who map over them have to check each one.
 */
const listOf = (value: unknown) => (Array.isArray(value) ? value : []);

/** The value when it has fields of its own. What they hold is left to those who read them. */
const recordOf = (value: unknown) =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? Object(value) : undefined;
