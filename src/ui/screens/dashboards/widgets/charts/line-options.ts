/*
 * Turns each metric of a series result into a line over shared categories. Stacking changes
 * several things together: gaps become 0, the axis includes zero, symbols go away and filled areas
 * get stronger.
 */
import { statusColors } from '../status-colors';
import { axisChart, categoryAxis, chartFigures, valueAxis } from './axis-options';
import type { ChartKind } from './chart-look';

/** A line for each metric, with the area below it when asked for. */
export const lineOptions: ChartKind = ({ widget, data, look }) => {
  const figures = chartFigures(data);
  if (!figures) return undefined;
  const { categories, series } = figures;
  const { chartAreaFill, chartShowLegend, chartSmooth, chartStacked, valueFormatting } =
    widget.displayOptions;
  const isStacked = chartStacked === true;
  const isFilled = widget.type === 'area_chart' || chartAreaFill === true;
  const names = series.map(({ name }) => name);
  const colors = statusColors(names);
  // One line needs no legend. A single category gets space on both sides, which puts its point in
  // the middle instead of on the axis.
  return {
    ...axisChart(look, valueFormatting, names, chartShowLegend !== false && names.length > 1),
    xAxis: { ...categoryAxis(look, categories), boundaryGap: categories.length === 1 },
    yAxis: { ...valueAxis(look, valueFormatting), scale: !isStacked },
    series: series.map(({ name, values }, index) => ({
      type: 'line',
      name,
      data: isStacked ? values.map((value) => value ?? 0) : values,
      // Without its symbol, a value between two gaps would not show at all.
      showSymbol: !isStacked && values.some((_, position) => isAlone(values, position)),
      symbolSize: 6,
      smooth: chartSmooth !== false,
      smoothMonotone: 'x',
      connectNulls: false,
      lineStyle: { width: 2.5 },
      ...(colors && { color: colors[index] }),
      ...(isStacked && { stack: 'total' }),
      ...(isFilled && { areaStyle: { opacity: isStacked ? 0.55 : 0.25 } }),
    })),
  };
};

/**
 * The ends count as gaps too, since there is no number beyond them: in [5, null, 2, 3] only the 5
 * is alone. One such value turns the symbols on for its whole line.
 */
const isAlone = (values: readonly (number | null)[], position: number) =>
  typeof values[position] === 'number' &&
  typeof values[position - 1] !== 'number' &&
  typeof values[position + 1] !== 'number';
