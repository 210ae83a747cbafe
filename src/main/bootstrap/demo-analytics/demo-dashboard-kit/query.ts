import type {
  Aggregation,
  DimensionField,
  MetricField,
  WidgetFilter,
} from '#shared/dashboards/definition';

/** A metric. */
export const m = (
  field: string,
  aggregation: Aggregation = 'sum',
  alias?: string,
  extra: Partial<MetricField> = {},
): MetricField => ({ field, aggregation, ...(alias && { alias }), ...extra });

/** A dimension. */
export const d = (field: string, extra: Partial<DimensionField> = {}): DimensionField => ({
  field,
  ...extra,
});

/** A filter with a fixed value. */
export const f = (
  field: string,
  operator: WidgetFilter['operator'],
  value: unknown,
): WidgetFilter => ({ field, operator, value });

/** A filter that takes its value from the one above the widgets, and lets all pass while that is empty. */
export const dynamic = (
  field: string,
  operator: WidgetFilter['operator'],
  key: string,
): WidgetFilter => ({ field, operator, value: '', isDynamic: true, dynamicFilterKey: key });
