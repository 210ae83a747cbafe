/*
 * Lays a series result with two dimensions out as a grid of coloured cells. The rows first become
 * places on two lists of names, and the axes, tooltip and cells all rely on the order of those
 * lists. The least and greatest value then set the ends of the colour scale, which runs from a
 * faint to a full shade of the accent. Values are written with the widget's format in the cells,
 * the tooltip and the scale's ends.
 */
import { formatValue } from '#shared/dashboards/format-value';
import type { SeriesResult, WidgetQueryResult } from '#shared/dashboards/query-result';
import { valueText } from '#shared/dashboards/record-value';

import { toChartNumber } from './axis-options';
import { shortCategoryLabel } from './category-label';
import {
  type ChartKind,
  baseOptions,
  belowWhite,
  letters,
  onePoint,
  tooltipFrame,
  tooltipText,
} from './chart-look';

/** Numbers in more cells than these are too small to read. */
const MOST_LABELS = 60;

/** The same hue: between grey and a colour, all cells would look dirty. */
const faint = (color: string) =>
  color.startsWith('#') ? `${color}10` : color.replace(/^rgb\((.*)\)$/, 'rgba($1, 0.06)');

/**
 * x and y are places in xValues and yValues, counted from 0, not the names themselves.
 */
type Cell = [x: number, y: number, value: number];

/**
 * Needs a series with at least two dimensions and one row; anything else gives undefined, and so
 * no chart.
 */
export function heatmapCells(data: WidgetQueryResult | undefined) {
  if (data?.type !== 'series' || data.dimensions.length < 2) return undefined;
  const [x = '', y = ''] = data.dimensions;
  // A list in the metadata decides the order and can hold names that no row has. Otherwise names
  // stand in the order they first appear: rows with Mar, Jan, Mar give Mar, Jan.
  const xValues = [...(data.metadata?.xValues ?? distinct(data, x))];
  const yValues = [...(data.metadata?.yValues ?? distinct(data, y))];
  const xPlaces = new Map(xValues.map((value, place) => [value, place]));
  const yPlaces = new Map(yValues.map((value, place) => [value, place]));
  // Names are looked up in the same text form that distinct makes; another form would miss them. A
  // name that is not in the list gets -1, and a value that is no number counts as 0.
  const cells = data.rows.map((row): Cell => [
    xPlaces.get(valueText(row[x])) ?? -1,
    yPlaces.get(valueText(row[y])) ?? -1,
    toChartNumber(row['value']) ?? 0,
  ]);
  return cells.length > 0 ? { xValues, yValues, cells } : undefined;
}

const distinct = ({ rows }: SeriesResult, dimension: string) =>
  new Set(rows.map((row) => valueText(row[dimension])));

export function heatmapScale(cells: readonly Cell[]): { min: number; max: number } {
  const values = cells.map(([, , value]) => value);
  // Starts at 1, so the top of the scale is never lower, not even without cells.
  const max = values.reduce((a, b) => Math.max(a, b), 1);
  const least = values.reduce((a, b) => Math.min(a, b), Infinity);
  // Keeps min below max. Cells of 3 and 8 give 3 to 8, cells that are all 8 give 0 to 8, and no
  // cells give 0 to 1, because Infinity is not below the top.
  return { min: least < max ? least : 0, max };
}

export const heatmapOptions: ChartKind = ({ widget, data, look }) => {
  const matrix = heatmapCells(data);
  if (!matrix) return undefined;
  const { xValues, yValues, cells } = matrix;
  // What both axes share. Below, x drops labels that would overlap, while y shows each label and
  // is turned round so that its first name is at the top.
  const axis = (values: string[]) => ({
    type: 'category' as const,
    data: values,
    splitArea: { show: false },
    splitLine: { show: false },
    axisLine: { show: false },
    axisTick: { show: false },
    axisLabel: { ...letters(look, 10, 0.7), formatter: shortCategoryLabel },
  });
  const x = axis(xValues);
  const y = axis(yValues);
  const [accent = ''] = look.palette;
  // In dark windows, the numbers in the cells are white.
  const strongest = look.isDark ? belowWhite(accent) : accent;
  const { min, max } = heatmapScale(cells);
  const text = (value: unknown) => formatValue(value, widget.displayOptions.valueFormatting);
  return {
    ...baseOptions(look),
    tooltip: {
      ...tooltipFrame(look),
      position: 'top',
      // Takes the point's value apart in the order of Cell and turns the places back into names.
      // They appear in full here, unlike the shortened ones on the axes.
      formatter: (points) => {
        const value: unknown = onePoint(points)?.value;
        const [column, row, amount] = Array.isArray(value) ? value : [];
        return tooltipText(`${yValues[Number(row)]} · ${xValues[Number(column)]}: `, text(amount));
      },
    },
    grid: {
      top: 8,
      right: 12,
      bottom: 40 * look.scale,
      left: 8,
      outerBoundsMode: 'same',
      outerBoundsContain: 'axisLabel',
    },
    xAxis: { ...x, axisLabel: { ...x.axisLabel, hideOverlap: true } },
    yAxis: { ...y, inverse: true, axisLabel: { ...y.axisLabel, interval: 0 } },
    visualMap: {
      type: 'continuous',
      min,
      max,
      text: [text(max), text(min)],
      calculable: false,
      orient: 'horizontal',
      left: 'center',
      bottom: 4,
      itemWidth: 10,
      itemHeight: 90,
      textStyle: letters(look, 10, 0.7),
      inRange: { color: [faint(strongest), strongest] },
    },
    series: [
      {
        type: 'heatmap',
        data: cells,
        label: {
          show: xValues.length * yValues.length <= MOST_LABELS,
          ...letters(look, 10, 1),
          // A cell of 0 stays without a number, and so does one whose value was missing, since
          // that also became 0.
          formatter: ({ value }) => (Array.isArray(value) && value[2] ? text(value[2]) : ''),
        },
        itemStyle: { borderWidth: 2, borderColor: look.isDark ? '#111' : '#fff', borderRadius: 3 },
        emphasis: { itemStyle: { shadowBlur: 8, shadowColor: 'rgba(0, 0, 0, 0.35)' } },
      },
    ],
  };
};
