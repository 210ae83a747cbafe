import type { DataRecord } from '#shared/dashboards/record-value';

/** The data of a widget. */
export type WidgetQueryResult = (ScalarResult | RecordsResult | SeriesResult) & {
  /** The source held more records than this, and the rest was left out. */
  readonly sourceRowLimit?: number;
  /** What the widget leaves open of a tool's arguments: filters with these keys fill them in. */
  readonly openArguments?: readonly string[];
};

export interface ScalarResult {
  readonly type: 'scalar';
  readonly value: unknown;
  /** A widget compares with another of its metrics, so the result itself knows no earlier value. */
  readonly previousValue: null;
  readonly percentageChange: null;
  readonly trend: 'neutral';
  readonly sparklineSeries: readonly number[];
  readonly metrics: readonly {
    readonly key: string;
    readonly label: string;
    readonly value: unknown;
  }[];
  readonly metadata: { readonly totalRecords: number };
}

/** One page of records. */
export interface RecordsResult {
  readonly type: 'records';
  readonly columns: readonly string[];
  readonly rows: readonly DataRecord[];
  /** On all pages. */
  readonly totalRows: number;
  /** From 1. */
  readonly page: number;
  readonly pageSize: number;
}

/** One row for each group of records. */
export interface SeriesResult {
  readonly type: 'series';
  /** The columns that name the group. */
  readonly dimensions: readonly string[];
  /** The columns that hold values. */
  readonly metrics: readonly string[];
  readonly rows: readonly DataRecord[];
  readonly metadata?: {
    /** Both axes of a heatmap. */
    readonly xValues?: readonly string[];
    readonly yValues?: readonly string[];
    /** The column whose values became the series. */
    readonly splitBy?: string;
    /** How many groups there are, when the widget's preset limit leaves some out. */
    readonly totalGroups?: number;
    /** What the groups that were left out have of the first metric. */
    readonly rest?: number;
  };
}
