/*
 * Shows the single value of a scalar result with its badge, its change and a small line of its
 * course. All parts derive from `scalar`, so they follow the widget's data together. The threshold
 * rule that the value meets supplies both the badge and the colour of the card, and the comparison
 * and the sparkline vanish when there is nothing to show.
 */
import { Component, computed } from '@angular/core';

import { formatValue } from '#shared/dashboards/format-value';
import { matchThreshold } from '#shared/dashboards/threshold';

import { IconComponent } from '../../../../kit/icon/icon';
import { iconNamed } from '../../../../kit/icon/icons';
import { WidgetView } from '../widget-view';
import { kpiComparison } from './kpi-comparison';
import { sparklinePoints } from './sparkline';

/** One number, large enough to be read from afar, and how it stands against an earlier one. */
@Component({
  selector: 'qx-kpi-widget',
  imports: [IconComponent],
  template: `
    <span class="label" [title]="widget().title">
      @if (widget().displayOptions.icon; as icon) {
        <qx-icon [name]="iconNamed(icon)" [size]="14" />
      }
      <span>{{ widget().title }}</span>
    </span>
    <span class="value" [style.--length]="value().length">
      {{ value() }}
      @if (rule()?.badgeLabel; as label) {
        <span class="qx-badge qx-tone-{{ rule()?.statusVariant }}">{{ label }}</span>
      }
    </span>
    @if (comparison() || widget().subtitle) {
      <span class="context">
        @if (comparison(); as comparison) {
          <span class="change {{ comparison.tone }}" [title]="comparison.label">
            <qx-icon [name]="comparison.icon" [size]="12" />
            <span class="qx-visually-hidden">{{ comparison.label }}</span>
            <span aria-hidden="true">{{ comparison.text }}</span>
          </span>
        }
        <span class="subtitle" [title]="widget().subtitle">{{ widget().subtitle }}</span>
      </span>
    }
    @if (sparkline(); as points) {
      <svg viewBox="0 0 100 24" preserveAspectRatio="none" aria-hidden="true">
        <polygon [attr.points]="'0,24 ' + points + ' 100,24'" />
        <polyline [attr.points]="points" />
      </svg>
    }
  `,
  styleUrl: './kpi-widget.css',
  host: { '[class]': 'tone()', '[class.low]': 'widget().layout.h < 2' },
})
export class KpiWidgetComponent extends WidgetView {
  /**
   * Templates can reach just members of the class, so the imported function is made one.
   */
  protected readonly iconNamed = iconNamed;

  /**
   * Narrows the data once for the values below; any other type of result leaves them without
   * input.
   */
  private readonly scalar = computed(() => {
    const data = this.data();
    return data?.type === 'scalar' ? data : undefined;
  });
  /**
   * The template passes the length of this text to the styles as `--length`, so the format affects
   * more than the wording.
   */
  protected readonly value = computed(() =>
    formatValue(this.scalar()?.value, this.widget().displayOptions.valueFormatting),
  );
  /**
   * Matched against the raw value, as a formatted text such as "1,200" is no number to compare
   * with a limit.
   */
  protected readonly rule = computed(() =>
    matchThreshold(this.scalar()?.value, this.widget().displayOptions.thresholds),
  );
  /** A rule that the value meets says more than the colour of the card. */
  protected readonly tone = computed(() => {
    // The theme colour applies when no rule matches or the matching rule has no variant. With
    // neither, the host gets no tone class.
    const tone = this.rule()?.statusVariant ?? this.widget().displayOptions.colorTheme;
    return tone ? `qx-tone-${tone}` : '';
  });
  protected readonly comparison = computed(() =>
    kpiComparison(this.scalar(), this.widget().displayOptions),
  );
  /**
   * An empty text keeps the template from drawing the SVG; `sparklinePoints` also returns it for
   * fewer than two numbers. The points span 100 by 24, the same as the `viewBox`, and the template
   * adds the two lower corners to fill the area below the line.
   */
  protected readonly sparkline = computed(() =>
    this.widget().displayOptions.kpiShowSparkline === true
      ? sparklinePoints(this.scalar()?.sparklineSeries ?? [])
      : '',
  );
}
