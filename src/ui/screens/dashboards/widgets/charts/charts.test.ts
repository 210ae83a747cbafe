/*
 * Tests the way from a query result to chart options, and from a clicked point back to its row,
 * without drawing a real chart. The helpers build the input: a widget goes through
 * normalizeDashboard, rows become a series result, and draw sends the options through JSON. That
 * drops functions and undefined values, and a chart with nothing to draw becomes null. Where a
 * test needs a function out of the options, such as a tooltip's formatter, it calls the chart kind
 * directly. The shared look is dark at scale 1, so font sizes stay as written.
 */
import { normalizeDashboard } from '#shared/dashboards/normalize-dashboard';
import type { SeriesResult, WidgetQueryResult } from '#shared/dashboards/query-result';

import { contrast } from '../../../../styles/color';
import { statusColors, statusTone } from '../status-colors';
import { axisValueLabel } from './axis-options';
import { barOptions } from './bar-options';
import { shortCategoryLabel } from './category-label';
import { type ChartKind, belowWhite } from './chart-look';
import { comboOptions } from './combo-options';
import { conversion, funnelOptions } from './funnel-options';
import { gaugeColor, gaugeRange } from './gauge-options';
import { heatmapCells, heatmapOptions, heatmapScale } from './heatmap-options';
import { lineOptions } from './line-options';
import { nearestLinePoint } from './line-points';
import { pieOptions } from './pie-options';
import { pointToRow } from './point-to-row';

const look = { isDark: true, font: 'Inter', scale: 1, palette: ['blue', 'teal'] };
/**
 * Going through normalizeDashboard lets a test name just the fields it cares about.
 */
const widget = (fields: object) => normalizeDashboard({ widgets: [fields] }).widgets[0]!;
/**
 * Takes the metrics from the keys of the first row, so that row must hold every metric. The fields
 * come last and can replace anything, such as the single dimension that a heatmap needs two of.
 */
const series = (rows: object[], fields: object = {}) =>
  ({
    type: 'series',
    dimensions: ['month'],
    metrics: Object.keys(rows[0] ?? {}).filter((key) => key !== 'month'),
    rows,
    ...fields,
  }) as SeriesResult;
/** The options as data; what they hold depends on the chart. */
const draw = (kind: ChartKind, fields: object, data: unknown, isNarrow = false) =>
  JSON.parse(
    JSON.stringify(
      kind({ widget: widget(fields), data: data as WidgetQueryResult, look, isNarrow }) ?? null,
    ),
  );

// There is no month 13, so that text stays as it is. The last long name has 19 characters and is
// cut to 17 and an ellipsis.
it.each([
  ['2025-03-05', 'Mar 5'],
  ['2025-03-05T00:00:00Z', 'Mar 5'],
  ['2025-03-05 09:30', '09:30'],
  ['2025-03', "Mar '25"],
  ['2025-W07', 'W7'],
  ['2025-Q2', "Q2 '25"],
  ['2025-13', '2025-13'],
  ['nineteen characters', 'nineteen characte…'],
  [null, ''],
])('shortens the group %s to "%s"', (value, label) => {
  expect(shortCategoryLabel(value)).toBe(label);
});

// A percentage is neither multiplied by 100 nor shortened to thousands: 25,000 stays 25000%, while
// the same number without a format becomes 25K.
it.each([
  [25_000, undefined, '25K'],
  [25_000, { type: 'percent' }, '25000%'],
  [12.34, { type: 'percent' }, '12.3%'],
  [1234.567, { type: 'currency', prefix: '€' }, '€1,234.57'],
])('writes %s beside an axis as %j wants it', (value, format, text) => {
  expect(axisValueLabel(value, format)).toBe(text);
});

it('knows statuses by their words, and no others', () => {
  expect(['Blocked', 'in_progress', 'On hold', 'closed-won', 'Draft'].map(statusTone)).toEqual([
    'danger',
    'info',
    'warning',
    'success',
    'neutral',
  ]);
  // Two statuses of the same tone get different shades, so Done and Closed can be told apart in
  // one chart.
  expect(statusColors(['Done', 'Closed', 'Failed', 'Unknown'])).toEqual([
    '#10b981',
    '#059669',
    '#ef4444',
    '#94a3b8',
  ]);
  expect(statusColors(['New York', 'Open Air'])).toBeUndefined();
  // One name that is no status is enough to give up status colours for the whole chart, even
  // beside Done.
  expect(statusColors(['Done', 'Amsterdam'])).toBeUndefined();
});

it('leaves gaps in lines, and counts them as nothing in stacked ones', () => {
  // In series a, the 1 and the 4 each stand alone beside the gap, so that line needs symbols; b
  // has no gap and needs none. The text '3' in b must come out as a number.
  const data = series([
    { month: '2025-01', a: 1, b: 2 },
    { month: '2025-02', a: null, b: '3' },
    { month: '2025-03', a: 4, b: 5 },
  ]);
  const apart = draw(lineOptions, { type: 'line_chart' }, data);
  expect(apart.series[0]).toMatchObject({ data: [1, null, 4], showSymbol: true });
  expect(apart.series[1]).toMatchObject({ data: [2, 3, 5], showSymbol: false });
  expect(apart.yAxis.scale).toBe(true);
  // The area is filled although chartAreaFill is false, because the widget's type asks for it.
  // Stacking turns the gap into 0 and makes the axis start from zero.
  const options = { chartStacked: true, chartAreaFill: false, chartShowLegend: false };
  const stacked = draw(lineOptions, { type: 'area_chart', displayOptions: options }, data);
  expect(stacked.series[0]).toMatchObject({ data: [1, 0, 4], areaStyle: { opacity: 0.55 } });
  expect([stacked.yAxis.scale, stacked.legend]).toEqual([false, undefined]);
  // A result that is no series and a series without rows both give no chart.
  expect(draw(lineOptions, {}, { type: 'records', columns: [], rows: [{}] })).toBeNull();
  expect(draw(lineOptions, {}, series([]))).toBeNull();
});

it('colours the bars of one series by their sign when it has both', () => {
  const bars = (...values: number[]) =>
    draw(barOptions, {}, series(values.map((x, month) => ({ month, x })))).series[0].data.map(
      ({ itemStyle }: { itemStyle: { color?: string } }) => itemStyle.color,
    );
  // Zero counts with the positive values here. Without a negative value, as in the next case, no
  // bar gets a colour of its own.
  expect(bars(-5, 0, 3)).toEqual(['#ef4444', '#10b981', '#10b981']);
  expect(bars(0, 3, 4)).toEqual([undefined, undefined, undefined]);
});

it('puts the metrics of a combined chart on the axes that were chosen', () => {
  const data = series([{ month: 1, a: 1, b: 2, c: 3 }]);
  const types = (query: object) =>
    draw(comboOptions, { query }, data).series.map(({ type }: { type: string }) => type);
  // The second field is found by its alias b, which is the name that its column has in the rows.
  const fields = [{ field: 'a' }, { field: 'x', alias: 'b' }, { field: 'c' }];
  // With no axis chosen, the first metric is the bar and the others are lines. Once a alone is put
  // on the right, b and c no longer follow that default and become bars on the left.
  expect(types({ metricFields: fields })).toEqual(['bar', 'line', 'line']);
  expect(types({ metricFields: [{ field: 'a', axis: 'right' }, ...fields.slice(1)] })).toEqual([
    'line',
    'bar',
    'bar',
  ]);
});

it('draws eight slices at most, the last one for the rest', () => {
  // The values run from 1 to 10. The seven greatest, 10 down to 4, keep their slices, and 3 + 2 +
  // 1 = 6 goes into the last one.
  const rows = Array.from({ length: 10 }, (_, index) => ({ month: `m${index}`, x: index + 1 }));
  const { data } = draw(pieOptions, {}, series(rows)).series[0];
  expect(data).toHaveLength(8);
  expect([data[0], data[7]]).toEqual([
    { name: 'm9', value: 10 },
    { name: 'Other', value: 6 },
  ]);
  // The result can bring a rest of its own, which gets a slice even when there are far fewer than
  // eight.
  const few = series([{ month: 'm1', x: 1 }], { metadata: { rest: 5 } });
  expect(draw(pieOptions, {}, few).series[0].data[1]).toEqual({ name: 'Other', value: 5 });
  const options = { displayOptions: { chartInnerRadius: 60 } };
  // A missing name reads Unknown, and a value that is no number counts as 0.
  const narrow = draw(pieOptions, options, series([{ month: null, x: 'none' }]), true);
  expect(narrow.series[0]).toMatchObject({
    data: [{ name: 'Unknown', value: 0 }],
    radius: ['51%', '64%'],
  });
});

it('says how many got from one stage to the next', () => {
  // The first stage has none before it, and the last one follows a stage of 0, where a share
  // cannot be worked out. Both give no text, whereas 0 after 50 is a real 0%.
  const stages = [200, 50, 0, 10].map((value) => ({ name: '', value }));
  expect(stages.map((_, index) => conversion(stages, index))).toEqual([
    '',
    ' · 25% of previous stage',
    ' · 0% of previous stage',
    '',
  ]);
});

it('shows names from data as text in its tooltips', () => {
  const name = '<img src=x onerror=alert(1)>';
  const data = series([{ month: name, x: 5 }]);
  const heat = series([{ month: name, day: name, value: 5 }], { dimensions: ['month', 'day'] });
  const point = { name, value: 5, percent: 100, dataIndex: 0 };
  // Leaves out draw, since the formatter would not survive JSON. The point holds just the fields
  // that the formatters read.
  const tooltip = (kind: ChartKind, result: SeriesResult, params: object) => {
    const options = kind({ widget: widget({}), data: result, look, isNarrow: false })!;
    const { formatter } = options.tooltip as unknown as { formatter: (p: object) => HTMLElement };
    return formatter(params);
  };
  for (const element of [
    tooltip(pieOptions, data, point),
    tooltip(funnelOptions, data, point),
    tooltip(heatmapOptions, heat, { value: [0, 0, 5] }),
  ]) {
    // Both checks are needed: no element was made from the name, and the name is still there to
    // read in full.
    expect(element.querySelector('img')).toBeNull();
    expect(element.textContent).toContain(`${name}: 5`);
  }
});

it('shades the cells of a heatmap from the least value to the greatest', () => {
  expect(heatmapCells(series([{ month: 1, x: 1 }]))).toBeUndefined();
  // A single value would leave a scale without width, so it begins at 0 instead.
  expect(heatmapScale([[0, 0, 5]])).toEqual({ min: 0, max: 5 });
  // With nothing but zeros the top is 1, again to keep the two ends apart.
  expect(heatmapScale([[0, 0, 0]])).toEqual({ min: 0, max: 1 });
});

it('gives a gauge its range and its colour', () => {
  const gauge = (displayOptions: object) => widget({ type: 'gauge', displayOptions });
  // Without a chosen maximum, the gauge leaves a fifth above the value: 250 × 1.2 = 300. For 40
  // that would be 48, so the least maximum of 100 holds, and percentages end at 100 whatever the
  // value.
  expect(gaugeRange(gauge({}), 250)).toEqual({ min: 0, max: 300 });
  expect(gaugeRange(gauge({}), 40)).toEqual({ min: 0, max: 100 });
  expect(gaugeRange(gauge({ valueFormatting: { type: 'percent' } }), 250).max).toBe(100);
  const target = gauge({ gaugeTarget: 100 });
  // The warning reaches down to nine tenths of the target, here 90, so 95 is still inside it and
  // 89 is not.
  expect([100, 95, 89].map((value) => gaugeColor(target, value))).toEqual([
    '#10b981',
    '#f59e0b',
    '#ef4444',
  ]);
  expect(gaugeColor(gauge({ gaugeTarget: '' }), 5)).toBeUndefined();
});

it('finds the record behind a point', () => {
  // When a metric was split, the name of the series is a value of the split dimension, so it comes
  // back as the team.
  const split = series([{ month: 'Jan', a: 1 }], { metadata: { splitBy: 'team' } });
  expect(pointToRow(split, { name: 'Jan', seriesName: 'a' })).toEqual({
    month: 'Jan',
    a: 1,
    team: 'a',
  });
  // A point without a row of its own, such as the slice for the rest, still gives its group but no
  // metrics.
  expect(pointToRow(series([{ month: 'Jan', a: 1 }]), { name: 'Other' })).toEqual({
    month: 'Other',
  });
  const heat = series([], {
    dimensions: ['month', 'day'],
    metadata: { xValues: ['Jan'], yValues: ['Mon', 'Tue'] },
  });
  // A heatmap's point holds places, not names: 0 is Jan among the x values and 1 is Tue among the
  // y values.
  expect(pointToRow(heat, { value: [0, 1, 7] })).toEqual({ month: 'Jan', day: 'Tue', value: 7 });
});

it('takes a click beside a line for its nearest point', () => {
  // Stands in for the drawn chart with simple sums, so the expected points can be worked out by
  // hand.
  const chart = {
    containPixel: () => true,
    // Ten pixels to a group, one to a value, as high as 100.
    convertFromPixel: (_: unknown, place: unknown) => [Number(Object(place)[0]) / 10, 0],
    convertToPixel: (_: unknown, place: unknown) => [0, 100 - Number(Object(place)[1])],
  } as unknown as Parameters<typeof nearestLinePoint>[0];
  const options = (stack?: string) => ({
    xAxis: { data: ['May', 'June'] },
    series: [
      { type: 'line' as const, name: 'EU', data: [5, 20], ...(stack && { stack }) },
      { type: 'line' as const, name: 'US', data: [5, 40], ...(stack && { stack }) },
    ],
  });
  // Across, 11 / 10 = 1.1 is nearest to June. Down, EU's 20 lies at 100 - 20 = 80 and US's 40 at
  // 60, so a click at 75 is 5 from EU and 15 from US.
  expect(nearestLinePoint(chart, options(), [11, 75])).toMatchObject({ name: 'June', value: 20 });
  // Stacked, the US line runs at 20 + 40 = 60, which is pixel 40 and 5 from the click. The point
  // still reports its own 40, not the sum.
  const stacked = nearestLinePoint(chart, options('total'), [11, 45]);
  expect(stacked).toEqual({ name: 'June', seriesName: 'US', value: 40 });
  // Bars answer clicks through their own shapes, so no nearest point is looked for.
  const bars = { ...options(), series: [{ type: 'bar' as const, data: [1, 2] }] };
  expect(nearestLinePoint(chart, bars, [11, 75])).toBeUndefined();
});

it('colours the cells of a heatmap from faint to strong, with an accent too', () => {
  const data = series([{ month: 'May', team: 'A', value: 5 }], { dimensions: ['month', 'team'] });
  const input = { widget: widget({ type: 'heatmap' }), data, isNarrow: false };
  const options = heatmapOptions({ ...input, look: { ...look, palette: ['#3b82f6'] } });
  // The faint end is the strong colour with two more hex digits for its opacity, so both keep one
  // hue.
  const [faint = '', strong = ''] = Object(options?.visualMap).inRange.color;
  expect(faint).toBe(`${strong}10`);
  // The numbers in the cells are white.
  expect(contrast(strong, '#ffffff')).toBeGreaterThan(4.5);
  // A colour that the browser reports as rgb comes back as hex when it is darkened; one that
  // already carries white letters comes back unchanged.
  expect([belowWhite('rgb(231, 157, 82)'), belowWhite('#1d4ed8')]).toEqual([
    expect.stringMatching(/^#[\da-f]{6}$/),
    '#1d4ed8',
  ]);
});
