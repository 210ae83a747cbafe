/*
 * Edits how the widget presents its data. The type of the widget leads to a list of settings, and
 * has tells from it which controls apply, so changing the type changes what is offered. Current
 * values are read from the display options of the WidgetDraft, with a default filled in where one
 * is unset, and the setters write there too. Field names to suggest come from SourceSample.
 */
import { Component, computed, inject } from '@angular/core';

import type { Tone, ValueFormat, WidgetDisplayOptions } from '#shared/dashboards/definition';
import { type DisplaySetting, displaySettingsOf } from '#shared/dashboards/widget-types';

import { SelectComponent } from '../../../../../kit/select/select';
import type { SelectOption } from '../../../../../kit/select/select-option';
import { SuggestInputComponent } from '../../../../../kit/select/suggest-input';
import { ColumnsEditorComponent } from './columns-editor';
import { SourceSample } from './source-sample';
import { ThresholdsEditorComponent } from './thresholds-editor';
import { WidgetDraft } from './widget-draft';

/**
 * The literal types matter: setRole takes its permitted roles from this list, so a role added here
 * is accepted there without further change.
 */
const ROLES = [
  { role: 'title', label: 'Headline', placeholder: 'auto: title, name, message…' },
  { role: 'subtitle', label: 'Detail', placeholder: 'auto: description, service…' },
  { role: 'time', label: 'When', placeholder: 'auto: timestamp, createdAt…' },
  { role: 'status', label: 'State', placeholder: 'auto: status, level, severity…' },
  { role: 'value', label: 'Value', placeholder: 'optional, e.g. amount' },
] as const;

const FORMATS: readonly SelectOption<string>[] = [
  { value: 'number', label: 'Number' },
  { value: 'compact', label: 'Compact (1.2K, 3.4M)' },
  { value: 'currency', label: 'Currency' },
  { value: 'percent', label: 'Percentage', hint: '25 is 25%', hintTone: 'muted' },
  { value: 'bytes', label: 'Data size' },
  { value: 'duration', label: 'Duration (seconds)' },
];

const COLOURS: readonly SelectOption<Tone | ''>[] = [
  { value: '', label: 'Theme colour' },
  { value: 'info', label: 'Blue' },
  { value: 'success', label: 'Green' },
  { value: 'warning', label: 'Amber' },
  { value: 'danger', label: 'Red' },
];

const DIAL = [
  { key: 'gaugeMin', label: 'From', placeholder: '0' },
  { key: 'gaugeMax', label: 'To', placeholder: 'automatic' },
  { key: 'gaugeTarget', label: 'Target', placeholder: 'none' },
] as const;

/**
 * The key names the display option that a switch controls, and usual is the state it shows while
 * that option is unset.
 */
const CHART_SWITCHES = [
  { setting: 'horizontal', key: 'chartHorizontal', label: 'Horizontal bars', usual: false },
  { setting: 'stacked', key: 'chartStacked', label: 'Stack series', usual: false },
  { setting: 'smooth', key: 'chartSmooth', label: 'Smooth lines', usual: true },
  { setting: 'legend', key: 'chartShowLegend', label: 'Show legend', usual: true },
] as const;

/** How the widget presents its data. Its type decides what there is to choose. */
@Component({
  selector: 'qx-widget-display-tab',
  imports: [
    ColumnsEditorComponent,
    SelectComponent,
    SuggestInputComponent,
    ThresholdsEditorComponent,
  ],
  templateUrl: './display-tab.html',
  styleUrl: './settings-tab.css',
  styles: `
    [type='range'] {
      accent-color: var(--qx-fill);
    }
  `,
})
export class DisplayTabComponent {
  protected readonly draft = inject(WidgetDraft);
  private readonly sample = inject(SourceSample);

  protected readonly roles = ROLES;
  protected readonly formats = FORMATS;
  protected readonly colours = COLOURS;
  /**
   * Without the dial setting only the target is left, as From and To describe the two ends of a
   * dial.
   */
  protected readonly dial = computed(() =>
    this.has('dial') ? DIAL : DIAL.filter(({ key }) => key === 'gaugeTarget'),
  );

  protected readonly fields = computed(() =>
    this.sample.fields().map(({ key }) => ({ value: key, label: key })),
  );
  /**
   * A signal, so that each computed value that calls has is worked out again when the type
   * changes.
   */
  private readonly settings = computed(() => displaySettingsOf(this.draft.widget().type));
  protected readonly format = computed(() => this.draft.display().valueFormatting ?? {});
  /**
   * An explicit false has to win over the usual state, hence ?? and not ||. Smooth lines are on
   * while chartSmooth is undefined and off once it is false.
   */
  protected readonly switches = computed(() =>
    CHART_SWITCHES.filter(({ setting }) => this.has(setting)).map((entry) => ({
      ...entry,
      isOn: this.draft.display()[entry.key] ?? entry.usual,
    })),
  );
  /**
   * Both selects offer the metrics by the name they go by: the alias if there is one, else the
   * field. A metric with alias "Total" is offered as Total, one without an alias on amount as
   * amount, and one that was just added, with neither, is left out.
   */
  protected readonly comparisons = computed(() => {
    const { kpiComparisonValueField, kpiChangeField } = this.draft.display();
    const metrics = this.draft
      .query()
      .metricFields.map(({ alias, field }) => alias || field)
      .filter(Boolean)
      .map((key) => ({ value: key, label: key }));
    // The key of each entry is the display option that its select stands for. An unset option
    // becomes the empty value, which matches the first choice of its list.
    return [
      {
        key: 'kpiComparisonValueField' as const,
        value: kpiComparisonValueField ?? '',
        options: [{ value: '', label: 'No comparison' }, ...metrics],
      },
      {
        key: 'kpiChangeField' as const,
        value: kpiChangeField ?? '',
        options: [
          { value: '', label: '— or a metric that already holds the % change —' },
          ...metrics,
        ],
      },
    ];
  });

  protected has(setting: DisplaySetting): boolean {
    return this.settings().includes(setting);
  }

  /**
   * Merges into the present format, so that changing one part, such as the style, keeps the
   * others.
   */
  protected setFormat(change: Partial<ValueFormat>): void {
    this.draft.setDisplay({ valueFormatting: { ...this.format(), ...change } });
  }

  /**
   * Only the given role changes. Adding time = createdAt to title = name keeps both, and an empty
   * field sets its role to undefined, which leaves the choice of field automatic.
   */
  protected setRole(role: (typeof ROLES)[number]['role'], field: string): void {
    const { fieldMap } = this.draft.display();
    this.draft.setDisplay({ fieldMap: { ...fieldMap, [role]: field || undefined } });
  }

  /**
   * The value is not checked against the key by its type, so the caller must pass one that fits
   * the option.
   */
  protected setOption(key: keyof WidgetDisplayOptions, value: unknown): void {
    this.draft.setDisplay({ [key]: value });
  }

  /** An emptied field leaves it to the widget. */
  protected readonly numberOf = ({ valueAsNumber }: HTMLInputElement) =>
    Number.isNaN(valueAsNumber) ? undefined : valueAsNumber;
}
