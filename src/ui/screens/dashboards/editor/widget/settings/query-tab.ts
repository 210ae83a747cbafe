/*
 * Edits what is computed from the source's records: metrics, groupings, sorting, limit and
 * filters, and which field each dashboard filter applies to. The query and the bindings live in
 * the WidgetDraft, and each setter reads the current list, builds a changed copy and writes it
 * back. Entries may be incomplete on the way, such as a metric without a field. SourceSample
 * supplies the field names to suggest.
 */
import { Component, computed, inject } from '@angular/core';

import type { DimensionField, MetricField, WidgetFilter } from '#shared/dashboards/definition';
import { valueText } from '#shared/dashboards/record-value';

import { IconComponent } from '../../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../../kit/select/select';
import type { SelectOption } from '../../../../../kit/select/select-option';
import { SuggestInputComponent } from '../../../../../kit/select/suggest-input';
import { SourceSample } from './source-sample';
import { WidgetDraft } from './widget-draft';

const AGGREGATIONS: readonly SelectOption<NonNullable<MetricField['aggregation']>>[] = [
  { value: 'sum', label: 'Sum' },
  { value: 'count', label: 'Count' },
  { value: 'avg', label: 'Average' },
  { value: 'min', label: 'Minimum' },
  { value: 'max', label: 'Maximum' },
  { value: 'count_distinct', label: 'Count distinct' },
  { value: 'first', label: 'First' },
  { value: 'last', label: 'Last' },
];

const AXES: readonly SelectOption<NonNullable<MetricField['axis']> | null>[] = [
  { value: null, label: 'Auto axis' },
  { value: 'left', label: 'Left axis (bars)' },
  { value: 'right', label: 'Right axis (line)' },
];

const DATE_BUCKETS: readonly SelectOption<NonNullable<DimensionField['dateBucket']> | null>[] = [
  { value: null, label: 'As is' },
  { value: 'hour', label: 'By hour' },
  { value: 'day', label: 'By day' },
  { value: 'week', label: 'By week' },
  { value: 'month', label: 'By month' },
  { value: 'quarter', label: 'By quarter' },
  { value: 'year', label: 'By year' },
  { value: 'hour_of_day', label: 'Hour of day (00–23)' },
  { value: 'day_of_week', label: 'Day of week (Mon–Sun)' },
];

const OPERATORS: readonly SelectOption<WidgetFilter['operator']>[] = [
  { value: 'equals', label: 'is' },
  { value: 'not_equals', label: 'is not' },
  { value: 'contains', label: 'contains' },
  { value: 'not_contains', label: 'does not contain' },
  { value: 'greater_than', label: 'is above' },
  { value: 'less_than', label: 'is below' },
  { value: 'greater_or_equal', label: 'is at least' },
  { value: 'less_or_equal', label: 'is at most' },
  { value: 'in', label: 'is one of (a, b)' },
];

const DIRECTIONS: readonly SelectOption<'asc' | 'desc'>[] = [
  { value: 'desc', label: 'Highest first' },
  { value: 'asc', label: 'Lowest first' },
];

const RECORDS_HINT = 'The records themselves are shown. Metrics make no difference here.';
const VALUE_HINT = 'The first metric is the value.';
/**
 * Types that are missing here get the general text about series from metricsHint.
 */
const METRICS_HINTS: Readonly<Record<string, string>> = {
  kpi: 'The first metric is the value. The Display tab can compare it with the others.',
  kpi_grid: 'Each metric is a figure of the grid.',
  gauge: VALUE_HINT,
  progress: VALUE_HINT,
  table: 'With metrics and a grouping, there is a row for each group. Otherwise the records show.',
  list: RECORDS_HINT,
  timeline: RECORDS_HINT,
  combo_chart: 'Metrics on the left axis are bars, those on the right are lines.',
  heatmap: 'The first metric colours the cells.',
  pie_donut: 'The first metric gives the size of the slices.',
  funnel: 'The first metric gives the size of the stages.',
  status_distribution: 'The first metric gives the size of the parts.',
};

/** What is computed from the records of the source. */
@Component({
  selector: 'qx-widget-query-tab',
  imports: [IconButtonComponent, IconComponent, SelectComponent, SuggestInputComponent],
  templateUrl: './query-tab.html',
  styleUrl: './settings-tab.css',
})
export class QueryTabComponent {
  protected readonly draft = inject(WidgetDraft);
  private readonly sample = inject(SourceSample);

  protected readonly aggregations = AGGREGATIONS;
  protected readonly axes = AXES;
  protected readonly dateBuckets = DATE_BUCKETS;
  protected readonly operators = OPERATORS;
  protected readonly directions = DIRECTIONS;
  protected readonly globalFilters = this.draft.dashboard.globalFilters;
  /**
   * The empty value stands for a fixed value, and setValueSource relies on that to tell it from
   * the key of a dashboard filter.
   */
  protected readonly valueSources = [
    { value: '', label: 'A fixed value' },
    ...this.globalFilters.map(({ key, label }) => ({ value: key, label })),
  ];
  protected readonly valueText = valueText;

  protected readonly fields = computed(() =>
    this.sample.fields().map(({ key }) => ({ value: key, label: key })),
  );
  protected readonly metricsHint = computed(
    () => METRICS_HINTS[this.draft.widget().type] ?? 'Each metric is a series of the chart.',
  );
  /**
   * There are two positions whatever the query holds, so the template can offer a second grouping
   * before one exists. The dimension is undefined where the query has fewer, and isSet is false
   * for an entry with an empty field too.
   */
  protected readonly positions = computed(() => {
    const isHeatmap = this.draft.widget().type === 'heatmap';
    const labels = isHeatmap ? ['Columns (x)', 'Rows (y)'] : ['Group by', 'Split into series by'];
    return labels.map((label, index) => {
      const dimension = this.draft.query().dimensionFields[index];
      return { label, dimension, isSet: Boolean(dimension?.field) };
    });
  });
  protected readonly sort = computed(() => this.draft.query().sort[0]);

  /**
   * The entry starts with an empty field, to be filled in through setMetric. Until then it takes
   * part in the list and has an index like the others.
   */
  protected addMetric(): void {
    const { metricFields } = this.draft.query();
    this.draft.setQuery({ metricFields: [...metricFields, { field: '', aggregation: 'sum' }] });
  }

  protected setMetric(index: number, change: Partial<MetricField>): void {
    const { metricFields } = this.draft.query();
    this.draft.setQuery({ metricFields: withChange(metricFields, index, change) });
  }

  protected removeMetric(index: number): void {
    const { metricFields } = this.draft.query();
    this.draft.setQuery({ metricFields: metricFields.toSpliced(index, 1) });
  }

  /** An emptied field keeps its place until the settings are applied. */
  protected setDimension(index: number, change: Partial<DimensionField>): void {
    const { dimensionFields } = this.draft.query();
    // The place in the list decides the role, so a gap has to be filled. Setting position 1 while
    // the list is empty adds two blank entries and changes the second, whereas simply appending
    // would turn a series split into the grouping.
    const missing = Math.max(0, index + 1 - dimensionFields.length);
    const all = [...dimensionFields, ...Array.from({ length: missing }, () => ({ field: '' }))];
    this.draft.setQuery({ dimensionFields: withChange(all, index, change) });
  }

  /** Only the first entry counts. */
  protected setSort(change: {
    readonly field?: string;
    readonly direction?: 'asc' | 'desc';
  }): void {
    const [first, ...others] = this.draft.query().sort;
    // The order of the parts matters: defaults first, then the present entry, then the change. An
    // entry of amount, asc, that gets the field name becomes name, asc. Without an entry the
    // direction is desc.
    const entry = { field: '', ...first, direction: first?.direction ?? 'desc', ...change };
    // An empty field removes the whole sort, later entries included. Choosing a direction before a
    // field therefore stores nothing.
    this.draft.setQuery({ sort: entry.field.trim() ? [entry, ...others] : [] });
  }

  /**
   * An emptied field reads as NaN, which fails the comparison and removes the limit, as do 0 and
   * negative numbers. A fraction is rounded, so 2.6 becomes 3.
   */
  protected setLimit({ valueAsNumber }: HTMLInputElement): void {
    this.draft.setQuery({ limit: valueAsNumber > 0 ? Math.round(valueAsNumber) : undefined });
  }

  protected addFilter(): void {
    const { filters } = this.draft.query();
    this.draft.setQuery({ filters: [...filters, { field: '', operator: 'equals', value: '' }] });
  }

  /**
   * Merges the change into one filter, so parts that it does not name, such as the operator, stay.
   */
  protected setFilter(index: number, change: Partial<WidgetFilter>): void {
    this.draft.setQuery({ filters: withChange(this.draft.query().filters, index, change) });
  }

  /**
   * Going back to a fixed value only clears isDynamic. The former dynamicFilterKey stays in the
   * filter, so isDynamic has to be checked before the key is used.
   */
  protected setValueSource(index: number, key: string | null): void {
    const change = key ? { isDynamic: true, dynamicFilterKey: key } : { isDynamic: false };
    this.setFilter(index, change);
  }

  protected removeFilter(index: number): void {
    this.draft.setQuery({ filters: this.draft.query().filters.toSpliced(index, 1) });
  }

  /**
   * An empty string means that the widget has no field for this dashboard filter.
   */
  protected boundField(key: string): string {
    const bindings = this.draft.widget().filterBindings;
    return bindings.find(({ globalFilterKey }) => globalFilterKey === key)?.targetFieldKey ?? '';
  }

  /**
   * The former binding of the key is taken out before the new one is added, so this never leaves
   * two for the same dashboard filter. A blank field just removes it. Bindings of other keys are
   * untouched.
   */
  protected bind(key: string, field: string): void {
    const others = this.draft
      .widget()
      .filterBindings.filter(({ globalFilterKey }) => globalFilterKey !== key);
    this.draft.set({
      filterBindings: field.trim()
        ? [...others, { globalFilterKey: key, targetFieldKey: field.trim() }]
        : others,
    });
  }

  /**
   * Empty, zero and negative input all give undefined, so a caller gets a positive number or
   * nothing.
   */
  protected readonly numberOf = ({ value, valueAsNumber }: HTMLInputElement) =>
    value && valueAsNumber > 0 ? valueAsNumber : undefined;
}

/**
 * Merges a change into the item at one position and copies the rest by reference, which leaves the
 * draft's own list unaltered. A property given as undefined overwrites the old value, and an index
 * without an item changes nothing.
 */
const withChange = <Item extends object>(
  items: readonly Item[],
  index: number,
  change: Partial<Item>,
): readonly Item[] =>
  items.map((item, position) => (position === index ? { ...item, ...change } : item));
