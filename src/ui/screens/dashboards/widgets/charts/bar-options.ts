import { statusColors, toneColor } from '../status-colors';
import { axisChart, categoryAxis, chartFigures, valueAxis } from './axis-options';
import type { ChartKind } from './chart-look';

/** A single group would fill the whole card otherwise. */
export const WIDEST_BAR = 56;

/** Letters of a name beside lying bars that are wide enough. */
const LONG_NAME = 36;

/** The corners of a bar, rounded where it ends: away from its axis. */
export function barCorners(value: number, isHorizontal: boolean): number[] {
  if (isHorizontal) return value < 0 ? [4, 0, 0, 4] : [0, 4, 4, 0];
  return value < 0 ? [0, 0, 4, 4] : [4, 4, 0, 0];
}

/** Few amounts have room there. Of too many, the chart would leave out the shortest: 0. */
const sideBySide = (axis: ReturnType<typeof valueAxis>) => ({
  ...axis,
  splitNumber: 3,
  axisLabel: { ...axis.axisLabel, showMinLabel: true },
});

/** Bars for each metric, beside or on each other, upright or lying. */
export const barOptions: ChartKind = ({ widget, data, look, isNarrow }) => {
  const figures = chartFigures(data);
  if (!figures) return undefined;
  const { categories, series } = figures;
  const { chartHorizontal, chartShowLegend, chartStacked, valueFormatting } = widget.displayOptions;
  const isHorizontal = chartHorizontal === true;
  const isStacked = chartStacked === true;
  const names = series.map(({ name }) => name);
  const colors = statusColors(names);
  const [only] = series.length === 1 ? series : [];
  const hasBothSigns =
    only?.values.some((value) => Number(value) < 0) &&
    only.values.some((value) => Number(value) > 0);
  const signColor = (value: number) =>
    hasBothSigns && !colors ? { color: toneColor(value < 0 ? 'danger' : 'success') } : {};

  const groups = categoryAxis(look, categories, isHorizontal && !isNarrow ? LONG_NAME : undefined);
  const amounts = valueAxis(look, valueFormatting);
  return {
    ...axisChart(look, valueFormatting, names, chartShowLegend !== false && names.length > 1),
    xAxis: isHorizontal ? sideBySide(amounts) : groups,
    yAxis: isHorizontal ? { ...groups, inverse: true } : amounts,
    series: series.map(({ name, values }, index) => ({
      type: 'bar',
      name,
      barMaxWidth: WIDEST_BAR,
      ...(colors && { color: colors[index] }),
      ...(isStacked && { stack: 'total' }),
      data: values.map((cell) => {
        const value = isStacked ? (cell ?? 0) : cell;
        if (value === null) return null;
        const borderRadius = barCorners(value, isHorizontal);
        return { value, itemStyle: { borderRadius, ...signColor(value) } };
      }),
    })),
  };
};
