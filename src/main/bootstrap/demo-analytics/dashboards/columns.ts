import type { GlobalFilter, TableColumn } from '#shared/dashboards/definition';

import { queryFilter } from '../demo-dashboard-kit/filters';
import { col, SAR_EXACT } from '../demo-dashboard-kit/formats';
import { sql } from '../demo-dashboard-kit/sources';

/** A choice among all that a column of the sample database holds. */
export const columnFilter = (column: string, label: string, table: string): GlobalFilter =>
  queryFilter(
    column,
    label,
    sql(`SELECT DISTINCT ${column} FROM ${table} ORDER BY ${column}`),
    column,
  );

/** A column of amounts, to the riyal. */
export const amount = (key: string, label: string): TableColumn =>
  col(key, label, 'currency', { align: 'right', formatting: SAR_EXACT });
