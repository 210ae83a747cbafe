import { Service, inject } from '@angular/core';

import { type DashboardWidget, PRESET_LIMIT, type SortSpec } from '#shared/dashboards/definition';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';

import { DashboardStore } from './dashboard-store';

/** The most that a source gives. */
const MOST_RECORDS = 5000;

/**
 * Whether the widget shows only a part because of its limit. Who has chosen both a sort and a limit
 * wants these records alone, such as the ten largest.
 */
export function isCutByLimit(
  { query }: DashboardWidget,
  data: WidgetQueryResult | undefined,
): boolean {
  if (data?.type === 'series') {
    return data.metadata?.totalGroups !== undefined || data.metadata?.rest !== undefined;
  }
  const isChosen = query.limit !== PRESET_LIMIT && query.sort.length > 0;
  return data?.type === 'records' && data.totalRows > data.rows.length && !isChosen;
}

/** The data of widgets beyond their limits: a search, a sort and a file are about all of it. */
@Service()
export class WholeData {
  private readonly store = inject(DashboardStore);

  /** The same data when nothing is left out. */
  async read<Result extends WidgetQueryResult | undefined>(
    widget: DashboardWidget,
    data: Result,
    sort?: SortSpec,
  ): Promise<WidgetQueryResult | Result> {
    if (!isCutByLimit(widget, data)) return data;
    const change = { limit: MOST_RECORDS, offset: 0, ...(sort && { sort: [sort] }) };
    return this.store.readOnce({ ...widget, query: { ...widget.query, ...change } });
  }
}

/** How much of all records there is; nothing when there are all. */
export function partRead(data: WidgetQueryResult | undefined): string | undefined {
  if (data?.type !== 'records') return undefined;
  const { length } = data.rows;
  if (data.totalRows > length)
    return `${length.toLocaleString()} of ${data.totalRows.toLocaleString()}`;
  return data.sourceRowLimit ? length.toLocaleString() : undefined;
}
