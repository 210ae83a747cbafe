/*
 * Holds one table of facts about the widget types and derives the rest from it: the union of type
 * names, the catalogue that is offered, and lookups for layout, title, first query, settings and
 * clicks. The lookups take any string, because a stored dashboard may contain a type that the
 * table lacks, and each has its own fallback for that case. The catalogue is built while the
 * module loads, so what it uses must be declared above it; functions that run later may refer to
 * constants further down.
 */
import type { WidgetAction, WidgetLayout } from '#shared/dashboards/definition';
import {
  byCategory,
  crossed,
  type FirstQuery,
  noQuery,
  oneShare,
  oneValue,
  overTime,
  type ProposeQuery,
  severalValues,
  twoAxesOverTime,
} from '#shared/dashboards/first-query';
import type { FieldType, SchemaField } from '#shared/dashboards/query-calls';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';

/** Columns of the grid on which widgets lie; its rows have no end. */
export const GRID_COLUMNS = 12;

/**
 * Position is left out, as a type can only suggest how large a widget is, not where it lies.
 */
type Size = Omit<WidgetLayout, 'x' | 'y'>;
type Trigger = NonNullable<WidgetAction['trigger']>;

/** What the settings of a widget offer for its looks. */
export type DisplaySetting =
  | 'tableColumns'
  | 'listFields'
  | 'roles'
  | 'markdown'
  | 'valueFormat'
  | 'comparison'
  | 'dial'
  | 'target'
  | 'thresholds'
  | 'horizontal'
  | 'stacked'
  | 'smooth'
  | 'hole'
  | 'legend'
  | 'accent';

/**
 * `satisfies` checks each entry of the table against this shape but keeps the literal types of the
 * entry, from which the type names and icons are read.
 */
interface TypeFacts {
  readonly name: string;
  readonly description: string;
  /** Of a new widget, where it is not the name of the type. */
  readonly title?: string;
  /** Of the kit. */
  readonly icon: string;
  readonly category: 'kpi' | 'chart' | 'table' | 'progress' | 'action' | 'content';
  /** The kinds of result that it draws. */
  readonly results: readonly WidgetQueryResult['type'][];
  /**
   * In units of the grid, so a `w` of 6 is half of its 12 columns.
   */
  readonly size: Size;
  /** How well it suits the fields of a source, to 100. */
  readonly score: (fields: readonly SchemaField[]) => number;
  /**
   * A function and not a fixed query, since the proposal depends on the fields of the source.
   */
  readonly firstQuery: ProposeQuery;
  /**
   * An empty list means that there is nothing to set, as for the action bar.
   */
  readonly display: readonly DisplaySetting[];
  /** What can be clicked in it, in the words of its settings. */
  readonly triggers?: Readonly<Partial<Record<Trigger, string>>>;
}

/**
 * Shared by several types, so a change here resizes all of them; a type that needs other bounds
 * has its own object.
 */
const CHART_SIZE: Size = { w: 6, h: 4, minW: 3, minH: 2, maxW: 12, maxH: 12 };
const CHART_TRIGGERS = { on_click: 'Clicking a chart item' } as const;

/**
 * Counts fields of any of the given types together: two strings and a date give 3 for 'string' and
 * 'date'.
 */
const countOf = (fields: readonly SchemaField[], ...types: readonly FieldType[]) =>
  fields.filter(({ dataType }) => types.includes(dataType)).length;

/**
 * Needs at least one field of each given type, unlike a count over them: two strings do not
 * satisfy 'string' and 'date'.
 */
const has = (fields: readonly SchemaField[], ...types: readonly FieldType[]) =>
  types.every((type) => countOf(fields, type) > 0);

/**
 * The words may stand anywhere in the key, so /state/i finds `orderState`. The pattern must not
 * have the `g` flag, with which `test` would go on from the last match and skip keys.
 */
const isNamed = (fields: readonly SchemaField[], words: RegExp) =>
  fields.some(({ key }) => words.test(key));

/** All that is to know of a type of widget, in the order in which types are offered. */
const TYPES = {
  kpi: {
    name: 'Metric Card',
    description: 'Displays a key metric with percentage trend, previous comparison, and sparkline.',
    icon: 'pin',
    category: 'kpi',
    results: ['scalar'],
    size: { w: 3, h: 2, minW: 2, minH: 1, maxW: 12, maxH: 6 },
    // Scores are compared between types, so each one matters only next to the others. With a date
    // and a number, the line chart's 95 goes before this 90.
    score: (fields) => (has(fields, 'number') ? 90 : 20),
    firstQuery: oneValue,
    display: ['valueFormat', 'comparison', 'thresholds', 'accent'],
  },
  kpi_grid: {
    name: 'KPI Summary Grid',
    description: 'Multi-metric grid clustering several related statistics into one container.',
    icon: 'grid',
    category: 'kpi',
    results: ['scalar'],
    size: { w: 6, h: 2, minW: 3, minH: 2, maxW: 12, maxH: 8 },
    // Three numbers are asked for, because with fewer a single card does as well.
    score: (fields) => (countOf(fields, 'number') >= 3 ? 85 : 15),
    firstQuery: severalValues,
    display: ['valueFormat', 'accent'],
  },
  line_chart: {
    name: 'Line Trend Chart',
    description: 'Multi-series trend visualization over time with smooth splines and tooltips.',
    title: 'Trend Over Time',
    icon: 'chart',
    category: 'chart',
    results: ['series'],
    size: CHART_SIZE,
    // Both are needed, a date to run along and a number to draw; one alone gives 30.
    score: (fields) => (has(fields, 'date', 'number') ? 95 : 30),
    firstQuery: overTime,
    display: ['valueFormat', 'stacked', 'smooth', 'legend', 'accent'],
    triggers: CHART_TRIGGERS,
  },
  area_chart: {
    name: 'Area Chart',
    description: 'Cumulative volume or capacity trends with theme-tinted gradient fills.',
    title: 'Volume & Capacity',
    icon: 'activity',
    category: 'chart',
    results: ['series'],
    size: CHART_SIZE,
    // A date is enough here, since records can be counted where there is no number.
    score: (fields) => (has(fields, 'date') ? 80 : 25),
    firstQuery: overTime,
    display: ['valueFormat', 'stacked', 'smooth', 'legend', 'accent'],
    triggers: CHART_TRIGGERS,
  },
  bar_chart: {
    name: 'Bar & Column Chart',
    description: 'Vertical or horizontal comparison across categories with grouping & stacking.',
    title: 'Category Comparison',
    icon: 'chart',
    category: 'chart',
    results: ['series'],
    size: CHART_SIZE,
    score: (fields) => (has(fields, 'string', 'number') ? 90 : 35),
    firstQuery: byCategory,
    display: ['valueFormat', 'horizontal', 'stacked', 'legend', 'accent'],
    triggers: CHART_TRIGGERS,
  },
  combo_chart: {
    name: 'Dual-Axis Combo Chart',
    description:
      'Plots dual metrics simultaneously (e.g. Bar for Revenue on Left Axis + Line for Margin % on Right Axis).',
    title: 'Performance & Margin',
    icon: 'analytics',
    category: 'chart',
    results: ['series'],
    size: CHART_SIZE,
    // One line or bar for each axis takes two numbers. With a single one the first query can still
    // fill the second axis with a count.
    score: (fields) => (countOf(fields, 'number') >= 2 ? 88 : 10),
    firstQuery: twoAxesOverTime,
    display: ['valueFormat', 'legend', 'accent'],
    triggers: CHART_TRIGGERS,
  },
  pie_donut: {
    name: 'Donut & Pie Chart',
    description: 'Proportional distribution with center summary total and auto-aggregation.',
    title: 'Distribution Breakdown',
    icon: 'pie-chart',
    category: 'chart',
    results: ['series'],
    size: { w: 4, h: 4, minW: 3, minH: 2, maxW: 12, maxH: 12 },
    score: (fields) => (has(fields, 'string') ? 75 : 20),
    firstQuery: byCategory,
    display: ['valueFormat', 'hole', 'legend', 'accent'],
    triggers: CHART_TRIGGERS,
  },
  table: {
    name: 'Advanced Data Table',
    description:
      'Searchable grid with column formatters, 1-click CSV export, and row action buttons to open Orvane Apps.',
    title: 'Data Records',
    icon: 'table',
    category: 'table',
    results: ['records'],
    size: { w: 12, h: 5, minW: 4, minH: 2, maxW: 12, maxH: 12 },
    // Any source can be shown as a table, so even one without fields scores 60, and three or more
    // fields raise it to 95.
    score: (fields) => (fields.length >= 3 ? 95 : 60),
    firstQuery: noQuery,
    display: ['tableColumns', 'valueFormat', 'accent'],
    triggers: { on_row_click: 'Clicking a row', on_row_button: 'A button on each row' },
  },
  list: {
    name: 'Record Feed',
    description: 'Compact card feed with status badges, timestamps, and inline action buttons.',
    title: 'Activity Feed',
    icon: 'list',
    category: 'table',
    results: ['records'],
    size: CHART_SIZE,
    // Independent of the fields, as any records can be listed.
    score: () => 65,
    firstQuery: noQuery,
    display: ['listFields', 'roles', 'valueFormat', 'accent'],
    triggers: { on_row_click: 'Clicking an item', on_row_button: 'A button on each item' },
  },
  progress: {
    name: 'Goal & Target Dial',
    description: 'Linear or radial gauge tracking progress against an operational threshold.',
    title: 'Target Goal',
    icon: 'target',
    category: 'progress',
    results: ['scalar'],
    size: { w: 4, h: 2, minW: 2, minH: 1, maxW: 12, maxH: 6 },
    score: (fields) => (has(fields, 'number') ? 70 : 15),
    firstQuery: oneShare,
    display: ['valueFormat', 'target', 'thresholds', 'accent'],
  },
  status_distribution: {
    name: 'Status Breakdown Bar',
    description: 'Horizontal segmented progress bar displaying state percentage breakdown.',
    title: 'Status Breakdown',
    icon: 'columns',
    category: 'progress',
    results: ['series'],
    size: { w: 6, h: 2, minW: 3, minH: 1, maxW: 12, maxH: 6 },
    // The name decides and not the type, so a numeric `status` also scores 95.
    score: (fields) => (isNamed(fields, /status|state/i) ? 95 : 30),
    firstQuery: byCategory,
    display: ['valueFormat', 'accent'],
  },
  timeline: {
    name: 'Activity Timeline',
    description: 'Chronological event stream with actor icons and timestamps.',
    title: 'Recent Events',
    icon: 'clock',
    category: 'table',
    results: ['records'],
    size: CHART_SIZE,
    // Without a date there is nothing to order the events by.
    score: (fields) => (has(fields, 'date') ? 80 : 20),
    firstQuery: noQuery,
    display: ['roles', 'valueFormat', 'accent'],
  },
  action_bar: {
    name: 'Quick Action Bar',
    description: 'Button group that directly opens configured Orvane Apps or triggers workflows.',
    title: 'Quick Actions',
    icon: 'apps',
    category: 'action',
    results: ['records', 'scalar'],
    size: { w: 12, h: 1, minW: 3, minH: 1, maxW: 12, maxH: 3 },
    // The bar consists of buttons, so the fields of a source say nothing about how well it fits.
    score: () => 50,
    firstQuery: noQuery,
    display: [],
    triggers: { on_click: 'A button in the bar' },
  },
  markdown: {
    name: 'Notes & Documentation',
    description: 'Formatted markdown card for notes, SLA rules, or executive summaries.',
    icon: 'document',
    category: 'content',
    results: ['scalar'],
    size: { w: 4, h: 3, minW: 2, minH: 1, maxW: 12, maxH: 12 },
    score: () => 40,
    firstQuery: noQuery,
    display: ['markdown'],
  },
  gauge: {
    name: 'Target Gauge',
    description: 'One value on a dial against a target — utilisation, SLA attainment, completion.',
    icon: 'activity',
    category: 'kpi',
    results: ['scalar'],
    size: { w: 3, h: 3, minW: 2, minH: 2, maxW: 6, maxH: 8 },
    // The type is filtered before the name is tested, because a rate stored as text cannot move a
    // dial: `successRate` as a string scores 10.
    score: (fields) =>
      isNamed(
        fields.filter(({ dataType }) => dataType === 'number'),
        /percent|rate|ratio|score|utilisation|utilization|sla/i,
      )
        ? 80
        : 10,
    firstQuery: oneShare,
    display: ['valueFormat', 'dial', 'thresholds', 'accent'],
  },
  funnel: {
    name: 'Stage Funnel',
    description: 'Ordered stages narrowing down, with the conversion from each stage to the next.',
    icon: 'filter',
    category: 'chart',
    results: ['series'],
    size: { w: 4, h: 4, minW: 3, minH: 3, maxW: 12, maxH: 12 },
    // Stages can only be recognised by their name, such as `pipeline_stage`; without one the score
    // of 8 keeps the type near the end.
    score: (fields) => (isNamed(fields, /stage|step|phase|funnel/i) ? 82 : 8),
    firstQuery: byCategory,
    display: ['valueFormat', 'accent'],
    triggers: CHART_TRIGGERS,
  },
  heatmap: {
    name: 'Activity Heatmap',
    description: 'A value across two dimensions — hot spots such as errors by hour and service.',
    icon: 'grid',
    category: 'chart',
    results: ['series'],
    size: { w: 6, h: 4, minW: 4, minH: 3, maxW: 12, maxH: 12 },
    // Two dimensions are needed, in any mix: two strings, two dates or one of each.
    score: (fields) => (countOf(fields, 'string', 'date') >= 2 ? 45 : 5),
    firstQuery: crossed,
    display: ['valueFormat', 'accent'],
    triggers: CHART_TRIGGERS,
  },
} as const satisfies Readonly<Record<string, TypeFacts>>;

/**
 * Follows the keys of the table, so a new entry there extends this type without further changes.
 */
export type WidgetType = keyof typeof TYPES;

/**
 * Looks at own keys only; with `in`, a stored type called "constructor" would pass as known.
 */
const isWidgetType = (type: string): type is WidgetType => Object.hasOwn(TYPES, type);

/** Nothing for the types of other versions. */
const factsOf = (type: string): TypeFacts | undefined =>
  isWidgetType(type) ? TYPES[type] : undefined;

/**
 * The part of the facts that a list of types to choose from needs. First query, settings and
 * clicks are left out and have their own functions.
 */
export interface WidgetTypeDefinition {
  readonly type: WidgetType;
  readonly name: string;
  readonly description: string;
  /**
   * The union of icons that occur in the table, narrower than the plain string of `TypeFacts`.
   */
  readonly icon: (typeof TYPES)[WidgetType]['icon'];
  readonly category: TypeFacts['category'];
  readonly defaultLayout: WidgetLayout;
  readonly supportedContracts: TypeFacts['results'];
  /** How well the type suits the fields of a source, to 100. */
  readonly recommendationScore: TypeFacts['score'];
}

/** Place and size of a new widget. Types of other versions get a small one. */
export const getDefaultWidgetLayout = (type: string): WidgetLayout => ({
  x: 0,
  y: 0,
  ...(factsOf(type) ?? TYPES.markdown).size,
});

/**
 * Keys keep the order in which they are written, so moving an entry in the table moves it in the
 * catalogue. The filter removes nothing; it turns the plain strings of `Object.keys` into widget
 * types.
 */
export const WIDGET_TYPE_CATALOGUE: readonly WidgetTypeDefinition[] = Object.keys(TYPES)
  .filter(isWidgetType)
  .map((type) => {
    const { name, description, icon, category, results, score } = TYPES[type];
    return {
      type,
      name,
      description,
      icon,
      category,
      defaultLayout: getDefaultWidgetLayout(type),
      supportedContracts: results,
      recommendationScore: score,
    };
  });

/**
 * A type without a title of its own uses its name: `kpi` gives "Metric Card", `line_chart` gives
 * "Trend Over Time".
 */
export const defaultWidgetTitle = (type: string): string => {
  const facts = factsOf(type);
  return facts ? (facts.title ?? facts.name) : 'New Widget';
};

/**
 * An unknown type falls back to the proposal that tables and notes use, so callers get a query in
 * every case.
 */
export const getDefaultWidgetQuery = (type: string, fields: readonly SchemaField[]): FirstQuery =>
  (factsOf(type)?.firstQuery ?? noQuery)(fields);

/** Shows what its definition says, and has no data. */
export const isStaticWidget = (type: string): boolean =>
  type === 'markdown' || type === 'action_bar';

/**
 * An empty list can mean an unknown type as well as one without settings.
 */
export const displaySettingsOf = (type: string): readonly DisplaySetting[] =>
  factsOf(type)?.display ?? [];

/** The clicks that a widget can answer, with the words for them. */
export const triggersOf = (type: string): readonly (readonly [Trigger, string])[] =>
  TRIGGERS.flatMap((trigger) => {
    // The order comes from `TRIGGERS`, not from the entry. A table gives the click on a row and
    // then the button on each row; a type without triggers gives an empty list.
    const label = factsOf(type)?.triggers?.[trigger];
    return label ? [[trigger, label] as const] : [];
  });

/**
 * Has to name each trigger that an entry uses, as one that is absent here would never be offered.
 */
const TRIGGERS: readonly Trigger[] = ['on_row_click', 'on_row_button', 'on_click'];
