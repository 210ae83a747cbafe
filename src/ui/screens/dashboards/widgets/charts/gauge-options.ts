/*
 * Draws one scalar value as an arc, with a second gauge on top that marks the target when there is
 * one. Both gauges are built from the same dial, so they share angles and range and the mark lines
 * up with the arc. The colour comes from the thresholds first, then from the target, and last from
 * the palette.
 */
import type { DashboardWidget } from '#shared/dashboards/definition';
import { formatValue } from '#shared/dashboards/format-value';
import { matchThreshold } from '#shared/dashboards/threshold';

import { toneColor } from '../status-colors';
import { toChartNumber } from './axis-options';
import { type ChartKind, baseOptions, ink } from './chart-look';

/** Open below. */
const ARC = { startAngle: 210, endAngle: -30, radius: '92%', center: ['50%', '58%'] };
/**
 * Hides what a gauge shows by default. It is spread before a series' own settings, which is how
 * the target's gauge can bring its pointer back.
 */
const BARE = {
  pointer: { show: false },
  axisTick: { show: false },
  splitLine: { show: false },
  axisLabel: { show: false },
  anchor: { show: false },
  title: { show: false },
};

export function gaugeRange({ displayOptions }: DashboardWidget, value: number) {
  const { gaugeMin, gaugeMax, valueFormatting } = displayOptions;
  // Leaves room above the value but never ends below 100: 101 × 1.2 = 121.2 gives 122, and 60
  // gives 100. A minimum or maximum set in the widget replaces its default independently of the
  // other.
  const usual = valueFormatting?.type === 'percent' ? 100 : Math.max(100, Math.ceil(value * 1.2));
  return { min: toChartNumber(gaugeMin) ?? 0, max: toChartNumber(gaugeMax) ?? usual };
}

/** Nothing when the chart's own colour fits. */
export function gaugeColor({ displayOptions }: DashboardWidget, value: number): string | undefined {
  const rule = matchThreshold(value, displayOptions.thresholds);
  // A matching rule ends the search even when it names no status; the target is then not asked and
  // the chart's own colour stays.
  if (rule) return rule.statusVariant && toneColor(rule.statusVariant);
  const target = toChartNumber(displayOptions.gaugeTarget);
  if (target === null) return undefined;
  if (value >= target) return toneColor('success');
  // With a target of 80 the warning starts at 72, so 79 is a warning and 71 is danger.
  return toneColor(value >= target * 0.9 ? 'warning' : 'danger');
}

export const gaugeOptions: ChartKind = ({ widget, data, look }) => {
  // Compared with null below, so that a value of 0 still draws a gauge.
  const value = data?.type === 'scalar' ? toChartNumber(data.value) : null;
  if (value === null) return undefined;
  const target = toChartNumber(widget.displayOptions.gaugeTarget);
  const text = (number: number) => formatValue(number, widget.displayOptions.valueFormatting);
  const dial = { type: 'gauge' as const, ...ARC, ...gaugeRange(widget, value), ...BARE };
  const quiet = ink(look, 0.45);
  return {
    ...baseOptions(look),
    series: [
      {
        ...dial,
        axisLine: { roundCap: true, lineStyle: { width: 14, color: [[1, ink(look, 0.08)]] } },
        progress: {
          show: true,
          roundCap: true,
          width: 14,
          itemStyle: { color: gaugeColor(widget, value) ?? look.palette[0] },
        },
        detail: {
          offsetCenter: [0, '2%'],
          color: ink(look, 0.87),
          fontSize: 24 * look.scale,
          fontWeight: 700,
          formatter: text,
        },
        data: [{ value }],
      },
      ...(target === null
        ? []
        : [
            {
              ...dial,
              axisLine: { show: false },
              pointer: {
                show: true,
                icon: 'rect',
                width: 3,
                length: 20,
                offsetCenter: [0, '-82%'],
                itemStyle: { color: quiet },
              },
              detail: {
                offsetCenter: [0, '38%'],
                color: quiet,
                fontSize: 11 * look.scale,
                fontWeight: 400,
                formatter: () => `Target ${text(target)}`,
              },
              data: [{ value: target }],
            },
          ]),
    ],
  };
};
