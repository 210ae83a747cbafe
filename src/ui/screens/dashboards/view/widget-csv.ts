/*
 * Turns the result of a widget's query into CSV text. The result is first laid out as rows of raw
 * cells below a row of headings, and only then does each cell become text, so every shape of
 * result passes through the same last step.
 */
import type { DashboardWidget } from '#shared/dashboards/definition';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import { recordFieldValue, recordsOf, valueText } from '#shared/dashboards/record-value';
import { csvOf } from '#shared/text/csv';

/** The data of a widget as a file for spreadsheets; nothing when it has none. */
export function widgetDataToCsv(
  widget: DashboardWidget,
  data: WidgetQueryResult | undefined,
): string | undefined {
  const rows = data && rowsOf(widget, data);
  // A single row is the headings alone. A result without records therefore gives undefined, not a
  // file of bare names.
  return rows && rows.length > 1 ? csvOf(rows.map((row) => row.map(valueText))) : undefined;
}

/** The names of the columns come first. */
function rowsOf(
  { title, displayOptions }: DashboardWidget,
  data: WidgetQueryResult,
): readonly (readonly unknown[])[] {
  if (data.type === 'scalar') {
    const figures = data.metrics.length > 0 ? data.metrics : [{ label: title, value: data.value }];
    return [['Metric', 'Value'], ...figures.map(({ label, value }) => [label, value])];
  }
  const configured = recordsOf(displayOptions.tableColumns).filter(
    ({ type }) => type !== 'action_button',
  );
  // Columns configured for a table count only for records; a series has its dimensions first, then
  // its metrics.
  const keys = data.type === 'series' ? [...data.dimensions, ...data.metrics] : columnsOf(data);
  const columns =
    data.type === 'records' && configured.length > 0
      ? configured.map(({ key, label }) => ({ key, name: label || key }))
      : keys.map((key) => ({ key, name: key }));
  return [
    columns.map(({ name }) => name),
    ...data.rows.map((row) => columns.map(({ key }) => recordFieldValue(row, key))),
  ];
}

/**
 * Without named columns the first record decides: a key that only later records have gets no
 * column.
 */
const columnsOf = ({ columns, rows }: Extract<WidgetQueryResult, { type: 'records' }>) =>
  columns.length > 0 ? columns : Object.keys(rows[0] ?? {});
