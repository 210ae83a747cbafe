/*
 * Builds the choices of a filter from the rows of a query result. Anything but a result of type
 * "records", including none yet, gives no options.
 */
import type { GlobalFilter } from '#shared/dashboards/definition';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import { isBlank, recordFieldValue, valueText } from '#shared/dashboards/record-value';

export interface FilterOption {
  readonly value: string;
  readonly label: string;
}

/** What a filter can be set to, out of the records of its source: each value once, by label. */
export function filterOptionsOf(
  { key, optionValueField, optionLabelField }: GlobalFilter,
  result: WidgetQueryResult | undefined,
): readonly FilterOption[] {
  if (result?.type !== 'records') return [];
  // Without a field of its own for values, the filter reads the field that its key names.
  const valueField = optionValueField || key;
  const labels = new Map<string, string>();
  for (const row of result.rows) {
    const value = valueText(recordFieldValue(row, valueField));
    const label = recordFieldValue(row, optionLabelField || valueField);
    // Rows without a value are skipped, and the first row of a value decides its label. A blank
    // label there is replaced by the value, even if a later row has a better one.
    if (value && !labels.has(value)) labels.set(value, isBlank(label) ? value : valueText(label));
  }
  return [...labels]
    .map(([value, label]) => ({ value, label }))
    .sort((one, other) => one.label.localeCompare(other.label));
}
