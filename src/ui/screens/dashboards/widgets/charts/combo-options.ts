/*
 * Turns a series result into bars and lines over shared categories. Each metric is sent to the
 * left or right axis by name or, when no axis was chosen, by its position, and that side decides
 * whether it is a bar or a line.
 */
import { statusColors } from '../status-colors';
import { axisChart, categoryAxis, chartFigures, valueAxis } from './axis-options';
import { WIDEST_BAR, barCorners } from './bar-options';
import type { ChartKind } from './chart-look';

/** Bars on the left axis and lines on the right one, for metrics that have no scale in common. */
export const comboOptions: ChartKind = ({ widget, data, look }) => {
  const figures = chartFigures(data);
  if (!figures) return undefined;
  const { categories, series } = figures;
  const { metricFields } = widget.query;
  const { chartShowLegend, valueFormatting } = widget.displayOptions;
  // A single chosen axis switches the default off for all metrics; those without one then go left.
  const isChosen = metricFields.some(({ axis }) => axis);
  const isRight = (name: string, index: number) =>
    isChosen
      ? metricFields.find(({ alias, field }) => (alias || field) === name)?.axis === 'right'
      : index > 0;
  const names = series.map(({ name }) => name);
  const colors = statusColors(names);
  // Gets no value format, unlike the left axis. Its split lines are hidden because two grids with
  // different steps would cross.
  const right = valueAxis(look);
  return {
    ...axisChart(look, valueFormatting, names, chartShowLegend !== false),
    xAxis: categoryAxis(look, categories),
    yAxis: [valueAxis(look, valueFormatting), { ...right, splitLine: { show: false } }],
    series: series.map(({ name, values }, index) => {
      const color = colors && { color: colors[index] };
      if (isRight(name, index)) {
        const lineStyle = { width: 2.5 };
        return {
          type: 'line',
          name,
          data: values,
          yAxisIndex: 1,
          smooth: true,
          lineStyle,
          ...color,
        };
      }
      // Zero and null pass through as they are, since they have no bar whose corners could be
      // rounded.
      return {
        type: 'bar',
        name,
        barMaxWidth: WIDEST_BAR,
        ...color,
        data: values.map(
          (value) => value && { value, itemStyle: { borderRadius: barCorners(value, false) } },
        ),
      };
    }),
  };
};
