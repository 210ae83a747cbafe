/*
 * Works out the change shown beside a figure and puts it into words, an icon and a tone. The
 * change comes from a metric that already holds it, from an earlier value, or from the result's
 * own percentage, in that order. Direction and tone are decided separately, since a fall can be
 * good news.
 */
import type { WidgetDisplayOptions } from '#shared/dashboards/definition';
import type { ScalarResult } from '#shared/dashboards/query-result';
import { valueNumber } from '#shared/dashboards/record-value';
import { changePercent } from '#shared/dashboards/scalar-summary';

export interface Comparison {
  /**
   * Has no sign: the direction is told by the icon and the label.
   */
  readonly text: string;
  readonly icon: 'arrow-up' | 'arrow-down' | 'minus';
  /** "up" is good news, whatever the direction. */
  readonly tone: 'up' | 'down' | 'neutral';
  readonly label: string;
}

/** How a value stands against an earlier one. There is nothing to say without one, or from zero. */
export function kpiComparison(
  result: ScalarResult | undefined,
  options: WidgetDisplayOptions,
): Comparison | undefined {
  if (!result) return undefined;
  const { kpiComparisonValueField, kpiChangeField, kpiComparisonLabel, kpiLowerIsBetter } = options;
  const metric = (key: string | undefined) =>
    key ? result.metrics.find((candidate) => candidate.key === key) : undefined;
  const change = metric(kpiChangeField);
  const before = metric(kpiComparisonValueField)?.value;
  // The difference of two percentages is given in points: 42 after 40 reads "2 pts", not a rise of
  // 5%.
  const inPoints =
    Boolean(kpiComparisonValueField) && !change && options.valueFormatting?.type === 'percent';
  const difference = () => {
    if (change) return valueNumber(change.value);
    if (inPoints) return valueNumber(result.value) - valueNumber(before);
    return kpiComparisonValueField
      ? changePercent(result.value, before)
      : (result.percentageChange ?? undefined);
  };
  // Values that aren't numbers end up here as NaN and give no comparison.
  const exact = difference();
  if (exact === undefined || !Number.isFinite(exact)) return undefined;

  // Rounding to one decimal comes before the choice of direction. A change of 0.04 thus counts as
  // unchanged and doesn't show an arrow beside "0%".
  const rounded = Math.round(exact * 10) / 10;
  const amount = Math.abs(rounded);
  const unit = inPoints ? ' pts' : '%';
  const against = kpiComparisonLabel || 'vs previous period';
  const text = `${amount.toLocaleString('en-US', { maximumFractionDigits: 1 })}${unit}`;
  if (rounded === 0) {
    return { text, icon: 'minus', tone: 'neutral', label: `Unchanged 0${unit} ${against}` };
  }
  // With `kpiLowerIsBetter`, a change of -3 gets the arrow down and the tone "up".
  const isUp = rounded > 0;
  return {
    text,
    icon: isUp ? 'arrow-up' : 'arrow-down',
    tone: isUp === (kpiLowerIsBetter !== true) ? 'up' : 'down',
    label: `${isUp ? 'Up' : 'Down'} ${amount}${unit} ${against}`,
  };
}
