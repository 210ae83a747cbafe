/*
 * Turns the rows of a series result into named shares and draws them as a pie or ring. `shares`
 * reads the rows and adds what the widget's limit left out, `slices` folds a long list into a few
 * parts, and `pieOptions` builds the chart options from them. Without any share there are no
 * options. `shares` is exported without the folding, so callers that need fewer parts must limit
 * them themselves.
 */
import { formatValue } from '#shared/dashboards/format-value';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import { valueText } from '#shared/dashboards/record-value';

import { statusColors } from '../status-colors';
import { toChartNumber } from './axis-options';
import { shortCategoryLabel } from './category-label';
import {
  type ChartKind,
  baseOptions,
  legendLook,
  letters,
  onePoint,
  tooltipFrame,
  tooltipText,
} from './chart-look';

export interface Share {
  readonly name: string;
  readonly value: number;
}

/** In rows of the dashboard. */
const USUAL_HEIGHT = 4;

/**
 * `shares` gives this name to the remainder and `slices` looks for it, so both must use the same
 * constant.
 */
const OTHER = 'Other';

/** More than these can't be told apart. */
const MOST_SLICES = 8;

/** The first metric of each group, and of all that the widget's limit leaves out. */
export function shares(data: WidgetQueryResult | undefined, missing: string): readonly Share[] {
  if (data?.type !== 'series') return [];
  const { dimensions, metrics, rows, metadata } = data;
  const shown = rows.map((row) => ({
    name: valueText(row[dimensions[0] ?? 'category'] ?? missing),
    value: toChartNumber(row[metrics[0] ?? 'value']) ?? 0,
  }));
  // A remainder of zero adds no share.
  return metadata?.rest ? [...shown, { name: OTHER, value: metadata.rest }] : shown;
}

/**
 * Up to eight shares keep their order. Beyond that the seven largest remain, in falling order, and
 * the rest become one slice.
 */
function slices(all: readonly Share[]): readonly Share[] {
  if (all.length <= MOST_SLICES) return all;
  // An existing "Other" may not take one of the seven places, or there could be two slices of that
  // name. Its value isn't lost, as it is part of the sum of all shares.
  const largest = all
    .filter(({ name }) => name !== OTHER)
    .toSorted((a, b) => b.value - a.value)
    .slice(0, MOST_SLICES - 1);
  const sumOf = (parts: readonly Share[]) => parts.reduce((sum, { value }) => sum + value, 0);
  // Values 10, 9, 8, 7, 6, 5, 4, 3 and 2 add up to 54. The seven largest make 49, so "Other" gets
  // 5.
  return [...largest, { name: OTHER, value: sumOf(all) - sumOf(largest) }];
}

export const pieOptions: ChartKind = ({ widget, data, look, isNarrow }) => {
  const parts = slices(shares(data, 'Unknown'));
  if (parts.length === 0) return undefined;
  const { chartInnerRadius, chartShowLegend, valueFormatting } = widget.displayOptions;
  // The legend is on unless it is switched off explicitly; an unset option shows it.
  const hasLegend = chartShowLegend !== false;
  // An inner radius of 0 is kept and gives a full pie; just a missing one becomes 50. On narrow
  // widgets 50 shrinks to 42.5, along with the smaller outer radius.
  const hole = toChartNumber(chartInnerRadius) ?? 50;
  const base = baseOptions(look);
  return {
    ...base,
    color: statusColors(parts.map(({ name }) => name)) ?? base.color,
    tooltip: {
      ...tooltipFrame(look),
      trigger: 'item',
      // The percentage comes from ECharts, which works it out over the slices of the pie, so it
      // includes "Other".
      formatter: (points) => {
        const { name = '', value, percent } = onePoint(points) ?? {};
        return tooltipText(`${name}: `, formatValue(value, valueFormatting), ` (${percent}%)`);
      },
    },
    ...(hasLegend && {
      legend: {
        ...legendLook(look),
        ...(isNarrow
          ? {
              orient: 'horizontal',
              left: 'center',
              bottom: 4,
              // Below a pie of the usual height, the names of all slices fit into a few lines.
              ...(widget.layout.h >= USUAL_HEIGHT && { type: 'plain', itemGap: 8 }),
              formatter: shortCategoryLabel,
            }
          : { orient: 'vertical', right: 8, top: 'middle' }),
      },
    }),
    series: [
      {
        type: 'pie',
        data: [...parts],
        radius: [`${isNarrow ? hole * 0.85 : hole}%`, isNarrow ? '64%' : '75%'],
        center: center(hasLegend, isNarrow),
        avoidLabelOverlap: true,
        itemStyle: {
          borderRadius: 4,
          borderWidth: 2,
          borderColor: look.isDark ? '#18181b' : '#ffffff',
        },
        label: { show: false, position: hole > 0 ? 'center' : 'outside' },
        emphasis: {
          label: {
            show: true,
            ...letters(look, 13),
            fontWeight: 'bold',
            // Labels are hidden until a slice is emphasised. With a hole the name then appears in
            // the middle, where there is little room, hence the short form.
            formatter: ({ name }) => shortCategoryLabel(name),
          },
        },
        labelLine: { show: false },
      },
    ],
  };
};

/**
 * Makes room for the legend: the pie moves up when the legend lies below it, and to the left when
 * it stands at the right.
 */
function center(hasLegend: boolean, isNarrow: boolean): string[] {
  if (!hasLegend) return ['50%', '50%'];
  return isNarrow ? ['50%', '44%'] : ['38%', '50%'];
}
