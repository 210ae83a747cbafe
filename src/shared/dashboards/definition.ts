/**
 * A dashboard as it is stored and exchanged: one JSON document. What windows, AI models and other
 * machines send becomes one through `normalizeDashboard`.
 */

export const CURRENT_DASHBOARD_SCHEMA_VERSION = 1;

/** How many groups or records a widget shows as long as nobody has chosen another number. */
export const PRESET_LIMIT = 50;

/** Offered as choices; a dashboard may carry any other text. */
export const DASHBOARD_CATEGORIES = [
  'General',
  'Operations',
  'Projects & Tasks',
  'Sales & CRM',
  'Marketing',
  'Finance',
  'Analytics',
  'DevOps & IT',
  'Custom',
] as const;

export interface DashboardDefinition {
  readonly id: string;
  readonly schemaVersion: number;
  readonly name: string;
  readonly description: string;
  readonly category: string;
  readonly tags: readonly string[];
  /** Seconds between automatic refreshes of the open dashboard; 0 means none. */
  readonly refreshInterval: number;
  /** One bar above the widgets, or a grid of fields as in a search form. */
  readonly filterLayout: 'bar' | 'search_grid';
  /** A changed filter applies at once, or when the user searches. */
  readonly filterMode: 'live' | 'manual';
  readonly globalFilters: readonly GlobalFilter[];
  /** Never empty. */
  readonly sections: readonly DashboardSection[];
  readonly widgets: readonly DashboardWidget[];
  /** Unset, the dashboard is listed unless another one leads to it. */
  readonly showInDashboardList?: boolean;
  /** Somebody else made it, or what it is a copy of: the user is asked before it does more than read. */
  readonly fromMarketplace?: true;
  readonly createdAt: string;
  readonly updatedAt: string;
}

export interface DashboardSection {
  readonly id: string;
  readonly title: string;
  readonly description: string;
  readonly collapsed: boolean;
  readonly order: number;
  readonly hideHeader?: boolean;
}

/** A filter above the widgets. Widgets and templates know its value by its key. */
export interface GlobalFilter {
  readonly id: string;
  readonly key: string;
  readonly label: string;
  /** "select", "multi_select", "text_search", "date_range", "date", "time" or "number". */
  readonly controlType: string;
  readonly placeholder?: string;
  readonly defaultValue?: unknown;
  readonly options: readonly { readonly label: string; readonly value: unknown }[];
  /** Where the options are read from, when they are not fixed. */
  readonly dataSource?: WidgetDataSource;
  readonly optionValueField?: string;
  readonly optionLabelField?: string;
}

export interface DashboardWidget {
  readonly id: string;
  /** A `WidgetType`, or the type of another version. */
  readonly type: string;
  readonly title: string;
  readonly subtitle: string;
  readonly sectionId?: string;
  readonly layout: WidgetLayout;
  readonly dataSource: WidgetDataSource;
  readonly query: WidgetQuery;
  /** Stored as given. */
  readonly displayOptions: WidgetDisplayOptions;
  /** Used for clicks only when the display options hold no actions. */
  readonly actions: readonly WidgetAction[];
  readonly filterBindings: readonly FilterBinding[];
}

/** Place, size and limits of the size, in columns and rows of the grid. */
export interface WidgetLayout {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
  readonly minW: number;
  readonly minH: number;
  readonly maxW: number;
  readonly maxH: number;
}

export interface WidgetDataSource {
  /** "internal", "api", "mcp", "sql" or "json". */
  readonly sourceType: string;
  /** The table, API, MCP server or database connection, depending on the type. */
  readonly connectorId: string;
  /** Tells the user what to install when the connector is missing. */
  readonly connectorName?: string;
  readonly operation: string;
  /** Values may hold `{{ filters.<key> }}`. */
  readonly parameters: Readonly<Record<string, unknown>>;
  readonly sqlQuery?: string;
  readonly connectionId?: string;
  /** A SQLite file, for SQL without a saved connection. */
  readonly databasePath?: string;
  /** "url", "file" or "raw". */
  readonly jsonMode?: string;
  readonly requestUrl?: string;
  readonly requestMethod?: string;
  readonly requestHeaders?: Readonly<Record<string, unknown>>;
  readonly rawJson?: string;
  readonly filePath?: string;
  /** Where the records stand inside the JSON. */
  readonly jsonPath?: string;
  /** Names for the cells of rows that are lists. */
  readonly sheetColumns?: readonly string[];
  /** How an object becomes records: one for each key, or one for each position of its lists. */
  readonly recordShape?: 'entries' | 'columns';
}

/** What is computed from the records of a source. */
export interface WidgetQuery {
  readonly metricFields: readonly MetricField[];
  readonly calculatedFormulas: readonly CalculatedFormula[];
  readonly dimensionFields: readonly DimensionField[];
  /** All of them must hold. */
  readonly filters: readonly WidgetFilter[];
  /** Only the first entry counts. */
  readonly sort: readonly SortSpec[];
  readonly limit: number;
  readonly offset: number;
}

export type Aggregation =
  'sum' | 'avg' | 'count' | 'count_distinct' | 'min' | 'max' | 'first' | 'last';

export interface MetricField {
  readonly field: string;
  readonly aggregation?: Aggregation;
  readonly alias?: string;
  readonly axis?: 'left' | 'right';
  /** For this metric alone, in grouped tables. */
  readonly filters?: readonly WidgetFilter[];
}

export type DateBucket =
  'hour' | 'day' | 'week' | 'month' | 'quarter' | 'year' | 'hour_of_day' | 'day_of_week';

export interface DimensionField {
  readonly field: string;
  readonly alias?: string;
  readonly dateBucket?: DateBucket;
  /** Groups numbers into ranges of that width. */
  readonly binSize?: number;
}

export interface CalculatedFormula {
  readonly name: string;
  readonly alias?: string;
  /** Arithmetic over fields, such as `[won] / [total] * 100`. */
  readonly expression: string;
}

export interface WidgetFilter {
  readonly field: string;
  readonly operator:
    | 'equals'
    | 'not_equals'
    | 'contains'
    | 'not_contains'
    | 'greater_than'
    | 'less_than'
    | 'greater_or_equal'
    | 'less_or_equal'
    | 'in'
    | 'not_in'
    | 'between';
  readonly value?: unknown;
  /** Takes its value from the global filter with that key. */
  readonly isDynamic?: boolean;
  readonly dynamicFilterKey?: string;
}

export interface SortSpec {
  readonly field: string;
  readonly direction?: 'asc' | 'desc';
}

/** Narrows a widget by a global filter. */
export interface FilterBinding {
  readonly globalFilterKey: string;
  readonly targetFieldKey: string;
}

export interface WidgetDisplayOptions {
  readonly valueFormatting?: ValueFormat;
  readonly colorTheme?: Tone;
  readonly icon?: string;
  /** The metric that holds the value to compare with, and the one that holds the change itself. */
  readonly kpiComparisonValueField?: string;
  readonly kpiChangeField?: string;
  readonly kpiComparisonLabel?: string;
  readonly kpiLowerIsBetter?: boolean;
  readonly kpiShowSparkline?: boolean;
  readonly gaugeMin?: number;
  readonly gaugeMax?: number;
  readonly gaugeTarget?: number;
  readonly thresholds?: readonly ThresholdRule[];
  readonly alert?: WidgetAlert;
  readonly chartStacked?: boolean;
  readonly chartHorizontal?: boolean;
  readonly chartSmooth?: boolean;
  readonly chartAreaFill?: boolean;
  readonly chartShowLegend?: boolean;
  readonly chartShowCrosshair?: boolean;
  /** In percent; 0 draws a pie. */
  readonly chartInnerRadius?: number;
  /** None means every column. */
  readonly tableColumns?: readonly TableColumn[];
  /** Which field of a record plays which role in a list. */
  readonly fieldMap?: Readonly<
    Partial<Record<'title' | 'subtitle' | 'time' | 'status' | 'value', string>>
  >;
  readonly markdownContent?: string;
  readonly actions?: readonly WidgetAction[];
}

export type Tone = 'success' | 'info' | 'warning' | 'danger';

export interface ValueFormat {
  /** "number", "compact", "currency", "percent", "bytes" or "duration"; for dates, a `DateFormat`. */
  readonly type?: string;
  readonly decimals?: number;
  readonly prefix?: string;
  readonly suffix?: string;
  readonly currencyCode?: string;
}

/** Colours a value and labels it. The first rule that the value meets wins. */
export interface ThresholdRule {
  readonly operator: 'greater_than' | 'less_than' | 'between' | 'equals';
  readonly value: unknown;
  /** The upper end of "between". */
  readonly valueSecondary?: unknown;
  readonly statusVariant?: Tone;
  readonly badgeLabel?: string;
}

/** Asks for a message when the value becomes critical, and when it recovers. */
export interface WidgetAlert {
  readonly enabled?: boolean;
  readonly channels?: readonly ('desktop' | 'toast' | 'slack' | 'email')[];
}

export interface TableColumn {
  readonly key: string;
  readonly label?: string;
  readonly type?:
    | 'text'
    | 'number'
    | 'currency'
    | 'percent'
    | 'date_time'
    | 'status_badge'
    | 'progress_bar'
    | 'user_avatar'
    | 'code'
    | 'action_button';
  readonly sortable?: boolean;
  readonly searchable?: boolean;
  readonly width?: number | string;
  readonly align?: string;
  readonly formatting?: ValueFormat;
  /** By the text of the cell. */
  readonly badgeMap?: Readonly<
    Record<string, { readonly label?: string; readonly variant?: Tone | 'neutral' }>
  >;
  readonly actionConfig?: WidgetAction;
}

/** What a click does. Texts may hold `{{ row.<field> }}` and `{{ filter.<key> }}`. */
export interface WidgetAction {
  readonly id?: string;
  readonly trigger?: 'on_click' | 'on_row_click' | 'on_row_button';
  readonly label?: string;
  readonly variant?: string;
  readonly icon?: string;
  readonly targetType:
    | 'open_app'
    | 'drill_through'
    | 'cross_filter'
    | 'drill_down'
    | 'open_url'
    | 'view_payload'
    | 'open_modal'
    | 'run_workflow';
  readonly targetAppId?: string;
  /** The fields of the app's form that take their values from the record. None means all. */
  readonly parameterMappings?: readonly {
    readonly appFieldKey: string;
    readonly contextExpression: string;
  }[];
  readonly autoRefreshOnSubmit?: boolean;
  readonly targetDashboardId?: string;
  /** Values for the filters of the other dashboard, by their keys. */
  readonly drillParameters?: Readonly<Record<string, unknown>>;
  /** Leads back to the dashboard that the user came from. */
  readonly isReturnLink?: boolean;
  readonly targetFilterKey?: string;
  readonly sourceFieldKey?: string;
  readonly url?: string;
  readonly openInNewWindow?: boolean;
  readonly targetWorkflowId?: string;
  readonly workflowArguments?: Readonly<Record<string, unknown>>;
}
