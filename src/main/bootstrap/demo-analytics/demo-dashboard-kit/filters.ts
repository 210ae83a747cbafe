/*
 * Builds the filters that stand above a dashboard's widgets. The `key` of a filter is the name by
 * which statements refer to its value, as in `{{filters.region}}`, and its `id` is derived from
 * that key.
 */
import type { GlobalFilter, WidgetDataSource } from '#shared/dashboards/definition';

type FilterOption = GlobalFilter['options'][number];

/** A span of time that ends now, such as "90d". */
export const periodFilter = (
  defaultValue: string,
  options: readonly FilterOption[] = [],
  label = 'Period',
): GlobalFilter => ({
  id: 'f-period',
  key: 'period',
  label,
  controlType: 'date_range',
  defaultValue,
  options,
});

/** A choice among the rows of a source. */
export const queryFilter = (
  key: string,
  label: string,
  source: WidgetDataSource,
  valueField: string,
  labelField = valueField,
  defaultValue = '',
): GlobalFilter => ({
  ...selectFilter(key, label, defaultValue),
  dataSource: source,
  optionValueField: valueField,
  optionLabelField: labelField,
});

/** A choice among fixed values. */
export const optionsFilter = (
  key: string,
  label: string,
  options: readonly (string | FilterOption)[],
  defaultValue = '',
): GlobalFilter => ({
  ...selectFilter(key, label, defaultValue),
  options: options.map((option) =>
    typeof option === 'string' ? { label: option, value: option } : option,
  ),
});

/**
 * The common base of both kinds of choice. Each spreads it first and then adds its own fields, so
 * fixed options replace the empty list, while a filter with a source keeps it.
 */
const selectFilter = (key: string, label: string, defaultValue: string): GlobalFilter => ({
  id: `f-${key}`,
  key,
  label,
  controlType: 'select',
  defaultValue,
  options: [],
});
