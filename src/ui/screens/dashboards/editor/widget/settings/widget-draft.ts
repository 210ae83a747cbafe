/*
 * Holds the working copy of one widget in a signal, from which source, query and display are
 * computed. Changes to a part go through their own setter, which merges them into that part and
 * hands it to set(), so the widget passed in is never written to. result() gives the cleaned
 * widget to apply.
 */
import { DIALOG_DATA } from '@angular/cdk/dialog';
import { Injectable, computed, inject, signal } from '@angular/core';

import type {
  DashboardWidget,
  WidgetDataSource,
  WidgetDisplayOptions,
  WidgetQuery,
} from '#shared/dashboards/definition';
import { valueText } from '#shared/dashboards/record-value';
import { isStaticWidget } from '#shared/dashboards/widget-types';

import type { WidgetSettingsData } from '../open-widget-dialogs';

/** The widget as its settings are changed. The dashboard keeps the old one until they are applied. */
@Injectable()
export class WidgetDraft {
  private readonly data = inject<WidgetSettingsData>(DIALOG_DATA);
  /**
   * Starts as the very object that was passed in, which isChanged relies on.
   */
  private readonly edited = signal(this.data.widget);

  readonly dashboard = this.data.dashboard;
  readonly widget = this.edited.asReadonly();
  readonly source = computed(() => this.widget().dataSource);
  readonly query = computed(() => withLists(this.widget().query));
  readonly display = computed(() => this.widget().displayOptions);
  /** It shows what its settings say, and reads nothing. */
  readonly isStatic = computed(() => isStaticWidget(this.widget().type));
  /**
   * Compares objects, not contents: typing something and undoing it still counts as a change.
   */
  readonly isChanged = computed(() => this.widget() !== this.data.widget);

  /**
   * Merges one level deep. A partial query or source passed here would replace the whole part,
   * hence the setters below.
   */
  set(change: Partial<DashboardWidget>): void {
    this.edited.update((widget) => ({ ...widget, ...change }));
  }

  setSource(change: Partial<WidgetDataSource>): void {
    this.set({ dataSource: { ...this.source(), ...change } });
  }

  setQuery(change: Partial<WidgetQuery>): void {
    this.set({ query: { ...this.query(), ...change } });
  }

  setDisplay(change: Partial<WidgetDisplayOptions>): void {
    this.set({ displayOptions: { ...this.display(), ...change } });
  }

  /** Without the rows that were added and left empty. */
  result(): DashboardWidget {
    const query = this.query();
    // Without thresholds the spread below adds no key. A value of 0 counts as filled in, while ''
    // or blanks drop the rule.
    const { thresholds } = this.display();
    const widget: DashboardWidget = {
      ...this.widget(),
      query: {
        ...query,
        metricFields: query.metricFields.filter(hasField),
        dimensionFields: query.dimensionFields.filter(hasField),
        filters: query.filters.filter(hasField),
      },
      displayOptions: {
        ...this.display(),
        ...(thresholds && {
          thresholds: thresholds.filter(({ value }) => valueText(value).trim() !== ''),
        }),
      },
    };
    // What was cleared is gone, and not there as undefined.
    return JSON.parse(JSON.stringify(widget));
  }
}

/**
 * A name of nothing but blanks counts as empty.
 */
const hasField = ({ field }: { readonly field?: string }) => Boolean(field?.trim());

/**
 * Fills in missing lists, so that readers and the filters in result() need no checks.
 */
const withLists = (query: WidgetQuery): WidgetQuery => ({
  ...query,
  metricFields: query.metricFields ?? [],
  dimensionFields: query.dimensionFields ?? [],
  filters: query.filters ?? [],
  sort: query.sort ?? [],
});
