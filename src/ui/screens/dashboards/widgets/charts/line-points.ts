/*
 * Finds which line of a chart a click or hover is meant for when the pointer is beside the line
 * and not exactly on it. The pixel place is turned into a category position, each line's value
 * there is turned back into a pixel height, and the line with the least vertical distance wins.
 * The result has the form of a `ChartPoint`, which `pointToRow` can turn into a record.
 */
import type { EChartsOption, EChartsType } from 'echarts';

import { type DataRecord, isRecord, valueText } from '#shared/dashboards/record-value';

import type { ChartPoint } from './point-to-row';

type Place = readonly [x: number, y: number];

/** The lines among the series, each with its place there. */
export const linesIn = (series: EChartsOption['series']): readonly DataRecord[] =>
  [series].flat().flatMap((one, index) => {
    // The index counts all series, not just the lines, because `convertToPixel` looks a series up
    // by it. With a bar first and a line second, the line keeps index 1.
    const record: unknown = one;
    return isRecord(record) && record['type'] === 'line' ? [{ ...record, index }] : [];
  });

/** The point of a line that is meant by a place in a chart; nothing where there are only other shapes. */
export function nearestLinePoint(
  chart: Pick<EChartsType, 'containPixel' | 'convertFromPixel' | 'convertToPixel'>,
  { series, xAxis }: EChartsOption,
  [x, y]: Place,
): ChartPoint | undefined {
  const lines = linesIn(series);
  if (lines.length === 0 || !chart.containPixel({ gridIndex: 0 }, [x, y])) return undefined;
  // The x value may fall between two categories, so 2.4 becomes position 2. A position outside the
  // categories ends the search below.
  const position = Math.round(chart.convertFromPixel({ seriesIndex: 0 }, [x, y])[0] ?? 0);
  const [axis] = [xAxis].flat();
  const categories: unknown = isRecord(axis) && 'data' in axis ? axis.data : undefined;
  if (!Array.isArray(categories) || !(position in categories)) return undefined;

  // Stacked lines add up in series order: values 3 and 4 are looked for at heights 3 and 7, while
  // the point returned still holds the line's own value. A line without a number here is left out
  // and adds nothing.
  let below = 0;
  const points = lines.flatMap((line) => {
    const value: unknown = Array.isArray(line['data']) ? line['data'][position] : undefined;
    if (typeof value !== 'number') return [];
    if (line['stack']) below += value;
    const height = line['stack'] ? below : value;
    const [, top = 0] = chart.convertToPixel({ seriesIndex: Number(line['index']) }, [
      position,
      height,
    ]);
    return { seriesName: valueText(line['name']), value, distance: Math.abs(top - y) };
  });
  // Sorting is stable, so of two lines equally far away the earlier one wins.
  const nearest = points.toSorted((a, b) => a.distance - b.distance)[0];
  if (!nearest) return undefined;
  const { seriesName, value } = nearest;
  return { name: valueText(categories[position]), seriesName, value };
}
