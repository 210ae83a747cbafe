/*
 * Draws the shares of a result as funnel stages, with name and value inside each stage. The
 * tooltip adds how much of the stage before was kept. Stages, label borders and tooltips all go by
 * the position in one list of stages, so that list must stay in the order given to the chart.
 */
import { formatValue } from '#shared/dashboards/format-value';

import {
  type ChartKind,
  baseOptions,
  belowWhite,
  onePoint,
  tooltipFrame,
  tooltipText,
} from './chart-look';
import { type Share, shares } from './pie-options';

/** How much of the stage before it reached this one. */
export function conversion(stages: readonly Share[], position: number): string {
  // Empty for the first stage and after a stage of 0, which cannot be divided by. Otherwise it is
  // rounded: 30 after 80 is 37.5 and reads 38%.
  const before = stages[position - 1]?.value;
  const value = stages[position]?.value ?? 0;
  return before ? ` · ${Math.round((value / before) * 100)}% of previous stage` : '';
}

export const funnelOptions: ChartKind = ({ widget, data, look }) => {
  const stages = shares(data, '');
  if (stages.length === 0) return undefined;
  const text = (value: unknown) => formatValue(value, widget.displayOptions.valueFormatting);
  // The letters inside are white, so pale palette colours are darkened first. Stages and label
  // borders both take from this list.
  const colors = look.palette.map(belowWhite);
  return {
    ...baseOptions(look),
    color: colors,
    tooltip: {
      ...tooltipFrame(look),
      trigger: 'item',
      formatter: (points) => {
        const { name = '', value, dataIndex = 0 } = onePoint(points) ?? {};
        return tooltipText(`${name}: `, text(value), conversion(stages, dataIndex));
      },
    },
    series: [
      {
        type: 'funnel',
        // Letters that are wider than their stage have its colour around them.
        data: stages.map((stage, index) => ({
          ...stage,
          label: { textBorderColor: colors[index % colors.length] },
        })),
        sort: 'descending',
        left: '6%',
        right: '6%',
        top: 8,
        bottom: 8,
        minSize: '18%',
        gap: 3,
        itemStyle: { borderWidth: 0 },
        label: {
          position: 'inside',
          color: '#fff',
          textBorderWidth: 3,
          fontSize: 11 * look.scale,
          fontWeight: 600,
          // A name of several lines would cover the stages beside it.
          formatter: ({ name, value }) => `${name.replace(/\s+/g, ' ')}  ${text(value)}`,
        },
        emphasis: { label: { fontSize: 12 * look.scale } },
      },
    ],
  };
};
