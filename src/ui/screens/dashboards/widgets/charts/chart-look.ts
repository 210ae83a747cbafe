import type { EChartsOption } from 'echarts';

import type { DashboardWidget } from '#shared/dashboards/definition';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';

import { fromHex, readableOn } from '../../../../styles/color';

/** What a chart takes from the window around it. The library computes with colours, not variables. */
export interface ChartLook {
  readonly isDark: boolean;
  readonly font: string;
  /** Letters grow with the size that the user chose. */
  readonly scale: number;
  /** For what is no status. The first one is the chart's main colour. */
  readonly palette: readonly string[];
}

export interface ChartInput {
  readonly widget: DashboardWidget;
  readonly data: WidgetQueryResult | undefined;
  readonly look: ChartLook;
  /** There is no room for a legend beside the chart. */
  readonly isNarrow: boolean;
}

/** Turns a result into a chart; nothing when there is nothing to draw. */
export type ChartKind = (input: ChartInput) => EChartsOption | undefined;

const SERIES_COLORS = [1, 2, 3, 4, 5];

export function readChartLook(mode: 'dark' | 'light'): ChartLook {
  const isDark = mode === 'dark';
  const probe = document.body.appendChild(document.createElement('i'));
  const colors = SERIES_COLORS.map((number) => {
    probe.style.color = `var(--qx-data-${number})`;
    return getComputedStyle(probe).color;
  });
  probe.remove();
  return {
    isDark,
    font: getComputedStyle(document.body).fontFamily,
    scale: (parseFloat(getComputedStyle(document.documentElement).fontSize) || 16) / 16,
    palette: [...colors, ...colors.map((color) => paler(color, isDark ? 0 : 255))],
  };
}

/** The same colour again for the sixth series and on, nearer to the background. */
function paler(color: string, background: number): string {
  const channels = color.match(/\d+(?:\.\d+)?/g)?.slice(0, 3) ?? [];
  return `rgb(${channels.map((value) => Math.round(Number(value) * 0.6 + background * 0.4)).join(', ')})`;
}

/** The colour itself where white letters can be read on it, else as much darker as they need. */
export function belowWhite(color: string): string {
  const channels = /^rgb\((\d+), (\d+), (\d+)\)$/.exec(color)?.slice(1) ?? [];
  const hex = `#${channels.map((value) => Number(value).toString(16).padStart(2, '0')).join('')}`;
  const known = channels.length > 0 ? hex : color;
  return /^#[\da-f]{6}$/i.test(known) ? readableOn('#ffffff', fromHex(known)) : color;
}

/** Black on light and white on dark, as strong as it says. */
export const ink = ({ isDark }: Pick<ChartLook, 'isDark'>, strength: number): string =>
  `rgba(${isDark ? '255, 255, 255' : '0, 0, 0'}, ${strength})`;

export const letters = (look: ChartLook, size = 11, strength = 0.75) => ({
  color: ink(look, strength),
  fontSize: size * look.scale,
});

/** What all charts have in common. */
export const baseOptions = (look: ChartLook) =>
  ({
    animation: false,
    backgroundColor: 'transparent',
    color: [...look.palette],
    textStyle: { color: ink(look, 0.75), fontFamily: look.font },
  }) satisfies EChartsOption;

export const tooltipFrame = (look: ChartLook) => ({
  confine: true,
  transitionDuration: 0,
  backgroundColor: look.isDark ? 'rgba(24, 24, 27, 0.92)' : 'rgba(255, 255, 255, 0.95)',
  borderColor: ink(look, 0.15),
  borderWidth: 1,
  padding: [10, 14],
  textStyle: letters(look, 12, 0.85),
  extraCssText:
    'border-radius: var(--qx-radius); box-shadow: var(--qx-shadow-elevated); backdrop-filter: blur(8px);',
});

/** Names come from data: as an element's text, none of them becomes markup. */
export function tooltipText(before: string, value: string, after = ''): HTMLElement {
  const line = document.createElement('span');
  const strong = document.createElement('b');
  strong.textContent = value;
  line.append(before, strong, after);
  return line;
}

/** The point that a tooltip or a label is for. */
export const onePoint = <Point>(points: Point | readonly Point[]): Point | undefined =>
  Array.isArray(points) ? points[0] : (points as Point);

export const legendLook = (look: ChartLook) => ({
  type: 'scroll' as const,
  icon: 'roundRect',
  itemWidth: 10,
  itemHeight: 10,
  pageIconSize: 9,
  pageIconColor: ink(look, 0.75),
  pageIconInactiveColor: ink(look, 0.25),
  pageTextStyle: letters(look),
  textStyle: letters(look),
});
