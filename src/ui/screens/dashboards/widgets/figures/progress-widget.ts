/*
 * Shows a scalar value as a bar on its way to a target. `progressOf` turns value and options into
 * a percentage and a tone, and the component adds the title, the bar and the amount in words.
 * `targetOf` serves both the bar and the text, so they refer to the same target.
 */
import { Component, computed } from '@angular/core';

import type { WidgetDisplayOptions } from '#shared/dashboards/definition';
import { formatValue } from '#shared/dashboards/format-value';
import { valueNumber } from '#shared/dashboards/record-value';
import { matchThreshold } from '#shared/dashboards/threshold';

import type { StatusTone } from '../status-colors';
import { WidgetView } from '../widget-view';

/**
 * Must stay in falling order, because the first level that is reached is taken. Below the last one
 * the tone is "danger".
 */
const LEVELS: readonly (readonly [from: number, tone: StatusTone])[] = [
  [90, 'success'],
  [50, 'info'],
  [25, 'warning'],
];

/** Without a target, values are in percent. */
const FULL = 100;

/**
 * A target that is missing, zero, negative or not a number becomes 100, which also rules out a
 * division by zero.
 */
const targetOf = ({ gaugeTarget }: WidgetDisplayOptions): number =>
  valueNumber(gaugeTarget) > 0 ? valueNumber(gaugeTarget) : FULL;

/** How far a value is on its way to the target, and how good that is. */
export function progressOf(
  value: number,
  options: WidgetDisplayOptions,
): { percent: number; tone: StatusTone | undefined } {
  const { thresholds } = options;
  // A value of 45 with a target of 60 gives 75.
  const reached = Math.round((value / targetOf(options)) * 100);
  // Keeps the bar within its track: 130 is shown as 100 and -5 as 0.
  const percent = Math.min(100, Math.max(0, reached));
  // Thresholds are compared with the value itself and not with its percentage, so their limits are
  // in the unit of the value.
  const rule = matchThreshold(value, thresholds);
  // Uses the rounded percentage: 89.6 has become 90 and counts as "success".
  const level = LEVELS.find(([from]) => percent >= from)?.[1] ?? 'danger';
  // A matching rule wins even without a variant. The tone is then undefined, and the template
  // falls back to the data colour "1".
  return { percent, tone: rule ? rule.statusVariant : level };
}

/** The way of a value to its target as a bar. */
@Component({
  selector: 'qx-progress-widget',
  template: `
    <div class="line">
      <strong [class]="accent()" [title]="widget().title">{{ widget().title }}</strong>
      <b>{{ progress().percent }}%</b>
    </div>
    <div
      class="track"
      role="progressbar"
      [attr.aria-label]="widget().title"
      [attr.aria-valuenow]="progress().percent"
    >
      <div
        [style.width.%]="progress().percent"
        [style.--fill]="'var(--qx-data-' + (progress().tone ?? '1') + ')'"
      ></div>
    </div>
    <div class="line small">
      <span>{{ current() }}</span>
      @if (widget().subtitle; as subtitle) {
        <span [title]="subtitle">{{ subtitle }}</span>
      }
    </div>
  `,
  styles: `
    :host {
      display: grid;
      align-content: start;
      gap: var(--qx-space-2);
      min-height: 100%;
    }

    .line {
      display: flex;
      justify-content: space-between;
      gap: var(--qx-space-2);
      font-size: var(--qx-type-control);
      font-variant-numeric: tabular-nums;
    }

    .line > :first-child {
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    strong[class] {
      padding-inline-start: var(--qx-space-2);
      box-shadow: inset 3px 0 var(--tone);
    }

    .small {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    .track {
      height: 8px;
      border-radius: var(--qx-radius-round);
      background: var(--qx-surface-3);
      overflow: hidden;
    }

    .track div {
      height: 100%;
      border-radius: inherit;
      background: var(--fill);
      transition: width 0.4s ease;
    }

    @media (prefers-reduced-motion: reduce) {
      .track div {
        transition: none;
      }
    }
  `,
})
export class ProgressWidgetComponent extends WidgetView {
  /**
   * Missing data and values that aren't finite numbers count as 0, so the bar is empty and its
   * width is never NaN.
   */
  private readonly value = computed(() => {
    const data = this.data();
    const number = data?.type === 'scalar' ? valueNumber(data.value) : 0;
    return Number.isFinite(number) ? number : 0;
  });
  protected readonly progress = computed(() =>
    progressOf(this.value(), this.widget().displayOptions),
  );
  /** Marks the title, as in the cards that have a header: the bar says how good the value is. */
  protected readonly accent = computed(() => {
    // Null removes the class attribute's tone, so a title without a theme colour has none.
    const { colorTheme } = this.widget().displayOptions;
    return colorTheme ? `qx-tone-${colorTheme}` : null;
  });
  /** An amount that looks complete says of what: nobody has set its target yet. */
  protected readonly current = computed(() => {
    const { displayOptions } = this.widget();
    const format = displayOptions.valueFormatting;
    const target = targetOf(displayOptions);
    // Without a target, 80 is shown alone, but 140 reads "140 of 100", because the bar is full and
    // would hide the excess. A target set to 100 is treated the same way, and a percent format
    // leaves out the target in both cases.
    const isPercent = target === FULL && (format?.type === 'percent' || this.value() <= FULL);
    const value = formatValue(this.value(), format);
    return isPercent ? value : `${value} of ${formatValue(target, format)}`;
  });
}
