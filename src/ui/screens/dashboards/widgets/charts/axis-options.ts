/*
 * Holds the parts that charts with axes have in common. A query result becomes categories and
 * series of numbers, and separate builders give the frame with its tooltip and legend, the axis of
 * groups and the axis of values. A chart calls them one by one and puts the pieces together, so it
 * can still adjust an axis before use, as lying bars do.
 */
import type { ValueFormat } from '#shared/dashboards/definition';
import { formatValue } from '#shared/dashboards/format-value';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import { valueNumber, valueText } from '#shared/dashboards/record-value';

import { areMonths, categoryLabel } from './category-label';
import { type ChartLook, baseOptions, ink, legendLook, letters, tooltipFrame } from './chart-look';

/**
 * The values of each series run parallel to the categories: the same index means the same row.
 */
export interface ChartFigures {
  readonly categories: string[];
  readonly series: readonly { readonly name: string; readonly values: (number | null)[] }[];
}

/** The number of a cell; a cell without one is a gap. */
export function toChartNumber(cell: unknown): number | null {
  // NaN and infinite numbers become null as well, while a real 0 stays 0.
  const number = valueNumber(cell);
  return Number.isFinite(number) ? number : null;
}

/** The columns of a result as series over its groups. */
export function chartFigures(data: WidgetQueryResult | undefined): ChartFigures | undefined {
  // Undefined tells the caller to draw nothing, also for a series without rows.
  if (data?.type !== 'series' || data.rows.length === 0) return undefined;
  // Only the first dimension names the groups. Without any, the cell called 'category' is read.
  const { rows, dimensions, metrics } = data;
  return {
    categories: rows.map((row) => valueText(row[dimensions[0] ?? 'category'])),
    series: metrics.map((name) => ({ name, values: rows.map((row) => toChartNumber(row[name])) })),
  };
}

/** A number beside an axis, where there is little room. */
export function axisValueLabel(value: number, format: ValueFormat = {}): string {
  const { type, prefix = '', suffix = '' } = format;
  // The value counts as a percentage already and isn't multiplied: 12.34 becomes "12.3%". Prefix
  // and suffix are left out here.
  if (type === 'percent') return `${Math.round(value * 10) / 10}%`;
  if (type === 'bytes' || type === 'duration') return formatValue(value, format);
  // From 10,000 on, in either direction, the short form applies: 12,345 becomes "12.3K", while
  // 9,999.5 stays "9,999.5".
  const text = value.toLocaleString(
    'en-US',
    Math.abs(value) >= 10_000
      ? { notation: 'compact', maximumFractionDigits: 1 }
      : { maximumFractionDigits: 2 },
  );
  return `${prefix}${text}${suffix}`;
}

/** Everything but the axes and the series. */
export const axisChart = (
  look: ChartLook,
  format: ValueFormat | undefined,
  names: readonly string[],
  hasLegend: boolean,
) => ({
  ...baseOptions(look),
  tooltip: {
    ...tooltipFrame(look),
    trigger: 'axis' as const,
    axisPointer: { lineStyle: { color: ink(look, 0.25) } },
    // The tooltip has room for the full format, unlike the labels of the axis.
    valueFormatter: (value: unknown) => formatValue(value, format),
  },
  grid: {
    top: hasLegend ? 36 : 12,
    right: 12,
    bottom: 4,
    left: 4,
    outerBoundsMode: 'same' as const,
    outerBoundsContain: 'axisLabel' as const,
  },
  ...(hasLegend && {
    legend: { ...legendLook(look), top: 4, left: 8, right: 12, data: [...names] },
  }),
});

/**
 * The data keeps the full names and only the labels are shortened. If all categories are firsts of
 * a month, the day is cut off first: "2024-01-01" becomes "2024-01" and reads "Jan '24" instead of
 * "Jan 1". Without a longest length, categoryLabel uses its own default.
 */
export const categoryAxis = (look: ChartLook, categories: string[], longest?: number) => ({
  type: 'category' as const,
  data: categories,
  axisLine: { lineStyle: { color: ink(look, 0.12) } },
  axisTick: { show: false },
  splitLine: { show: false },
  axisLabel: {
    ...letters(look),
    hideOverlap: true,
    formatter: areMonths(categories)
      ? (day: string) => categoryLabel(day.slice(0, 'yyyy-mm'.length))
      : (value: string) => categoryLabel(value, longest),
  },
});

export const valueAxis = (look: ChartLook, format?: ValueFormat) => ({
  type: 'value' as const,
  axisLine: { show: false },
  axisTick: { show: false },
  splitLine: { lineStyle: { color: ink(look, 0.06), type: 'dashed' as const } },
  axisLabel: {
    ...letters(look),
    hideOverlap: true,
    formatter: (value: number) => axisValueLabel(value, format),
  },
});
