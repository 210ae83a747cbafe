import type { GlobalFilterValues } from '#shared/dashboards/filters';
import type { SourceData } from '#shared/dashboards/query-calls';

/** Since when the records of a filter such as "Today" are, and the field that tells it. */
export interface RecentTime {
  readonly field: string;
  readonly start: Date;
}

export interface SourceContext {
  /** The values of the dashboard's filters, by their keys. */
  readonly filterValues: GlobalFilterValues;
  readonly signal?: AbortSignal | undefined;
  /** The dashboard that asks, if it is stored. */
  readonly dashboardId?: string | undefined;
  /**
   * Only the fields are of interest: a few records do, and what has no value gets one where nothing
   * can come of it.
   */
  readonly isProbe?: boolean;
  /** No other records are of interest. */
  readonly recent?: RecentTime | undefined;
}

export interface SourceAnswer {
  readonly data: SourceData;
  /** The source held more records than these. */
  readonly rowLimit?: number | undefined;
  /** The arguments of a tool that filters with their names fill in. */
  readonly openArguments?: readonly string[];
  /** The names of the fields, for the case that there are no records. */
  readonly columns?: readonly string[];
}
