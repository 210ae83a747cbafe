import { Service, computed, inject, linkedSignal, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type {
  DashboardDefinition,
  DashboardWidget,
  GlobalFilter,
} from '#shared/dashboards/definition';
import type { GlobalFilterValues } from '#shared/dashboards/filters';
import { normalizeDashboard } from '#shared/dashboards/normalize-dashboard';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import type { Dashboard } from '#shared/records/dashboard';
import type { Task } from '#shared/records/task';

import { IpcClient } from '../../services/ipc-client';
import { LatestRequest } from '../../services/latest-request';
import { type FilterOption, filterOptionsOf } from './filter-options';
import { type Outage, outagesOf } from './outages';
import { needsPermission, WidgetQueries } from './widget-queries';
import { widgetUsesFilter } from './widget-uses-filter';

/** The dashboard that the window shows, the values of its filters, and the data of its widgets. */
@Service()
export class DashboardStore {
  private readonly ipc = inject(IpcClient);
  private readonly request = new LatestRequest();
  private readonly state = {
    activeDashboard: signal<Dashboard | undefined>(undefined),
    loading: signal(false),
    globalFilterValues: signal<GlobalFilterValues>({}),
    filterOptions: signal<ReadonlyMap<string, readonly FilterOption[]>>(new Map()),
  };
  private readonly queries = new WidgetQueries(
    this.state.globalFilterValues,
    this.state.activeDashboard,
  );

  readonly activeDashboard = this.state.activeDashboard.asReadonly();
  readonly loading = this.state.loading.asReadonly();
  readonly globalFilterValues = this.state.globalFilterValues.asReadonly();
  /** Read from the sources of those filters that have no fixed ones, by the key of the filter. */
  readonly filterOptions = this.state.filterOptions.asReadonly();
  /** By the id of the widget. */
  readonly widgetStates = this.queries.states;
  /** When the newest data came, in epoch milliseconds. */
  readonly lastUpdatedAt = this.queries.lastUpdatedAt;
  /** Said once above the widgets, and not in each of them. */
  readonly outages = linkedSignal({
    source: () => ({
      widgetIds: this.activeDashboard()?.widgets.map(({ id }) => id) ?? [],
      states: this.widgetStates(),
    }),
    computation: (now, before?: { value: readonly Outage[] }): readonly Outage[] =>
      outagesOf(now.widgetIds, now.states, before?.value),
  }).asReadonly();
  /** The ids of the widgets that an outage is about. */
  readonly explained = computed(
    () => new Set(this.outages().flatMap(({ widgetIds }) => widgetIds)),
  );

  /**
   * Resolves with the dashboard once it is the active one, or with nothing when there is none with
   * this id, or the user has turned to another meanwhile. The values go before the filters' defaults.
   */
  async loadDashboard(id: string, values: GlobalFilterValues = {}): Promise<Dashboard | undefined> {
    const isLatest = this.request.begin();
    this.state.loading.set(true);
    this.queries.cancelAll();
    const found = await this.ipc.invoke(IPC.dashboards.get, { id }).catch(() => null);
    if (!isLatest()) return undefined;
    const dashboard = found ? withPlace(found) : undefined;
    if (dashboard) this.queries.open(dashboard);
    this.state.activeDashboard.set(dashboard);
    this.state.loading.set(false);
    if (!dashboard) return undefined;
    this.state.globalFilterValues.set({ ...defaultValues(dashboard.globalFilters), ...values });
    this.refreshAllWidgets();
    void this.loadFilterOptions(dashboard, isLatest);
    return dashboard;
  }

  /**
   * Shows the dashboard as an editor has it now. Only widgets that ask for other data than before read
   * it anew.
   */
  showEdits(dashboard: Dashboard): void {
    const before = this.activeDashboard();
    if (!before || before === dashboard) return;
    this.state.activeDashboard.set(dashboard);
    const filtersChanged = before.globalFilters !== dashboard.globalFilters;
    if (filtersChanged) {
      this.state.globalFilterValues.set(defaultValues(dashboard.globalFilters));
    }
    const known = new Map(before.widgets.map((widget) => [widget.id, widget]));
    for (const widget of dashboard.widgets) {
      if (filtersChanged || asksForOtherData(known.get(widget.id), widget))
        this.queries.run(widget);
      known.delete(widget.id);
    }
    for (const id of known.keys()) this.queries.cancel(id);
  }

  /** Nobody looks at it any more: what its widgets still wait for ends in the databases too. */
  leave(): void {
    this.request.begin();
    this.queries.cancelAll();
  }

  /** Shows none. What was edited and not stored is gone. */
  close(): void {
    this.leave();
    this.state.activeDashboard.set(undefined);
  }

  setGlobalFilter(key: string, value: unknown): void {
    this.setGlobalFilters({ [key]: value });
  }

  /** Widgets that depend on none of these filters keep their data. All others ask once. */
  setGlobalFilters(changes: GlobalFilterValues): void {
    this.state.globalFilterValues.update((values) => ({ ...values, ...changes }));
    const keys = Object.keys(changes);
    for (const widget of this.activeDashboard()?.widgets ?? []) {
      const result = this.widgetStates().get(widget.id)?.result;
      if (keys.some((key) => widgetUsesFilter(widget, key, result))) this.queries.run(widget);
    }
  }

  executeWidgetQuery(widgetId: string): void {
    const widget = this.activeDashboard()?.widgets.find(({ id }) => id === widgetId);
    if (widget) this.queries.run(widget);
  }

  /** The data that the widget would show with the filters as they are. Its own data stays. */
  readOnce(widget: DashboardWidget): Promise<WidgetQueryResult> {
    return this.queries.readOnce(widget);
  }

  /** Others that wait for the same permission load too, and so do the choices of filters. */
  async allowWidget(widgetId: string): Promise<void> {
    const dashboard = this.activeDashboard();
    const widget = dashboard?.widgets.find(({ id }) => id === widgetId);
    if (!dashboard || !widget) return;
    const { dataSource } = widget;
    await this.ipc.invoke(IPC.dashboards.allowSource, { dashboardId: dashboard.id, dataSource });
    if (this.activeDashboard()?.id !== dashboard.id) return;
    for (const one of dashboard.widgets) {
      if (needsPermission(this.widgetStates().get(one.id))) this.queries.run(one);
    }
    void this.loadFilterOptions(dashboard, () => this.activeDashboard()?.id === dashboard.id);
  }

  refreshAllWidgets(): void {
    for (const widget of this.activeDashboard()?.widgets ?? []) this.queries.run(widget);
  }

  /** Leaves alone what still loads: a source slower than the interval would never come to its end. */
  refreshSettledWidgets(): void {
    for (const widget of this.activeDashboard()?.widgets ?? []) {
      if (!this.queries.isUnderWay(widget.id)) this.queries.run(widget);
    }
  }

  /** Changes nothing else, for the dashboard may have been edited in another window. */
  async saveRefreshInterval(refreshInterval: number): Promise<void> {
    const active = this.activeDashboard();
    if (!active || active.refreshInterval === refreshInterval) return;
    this.state.activeDashboard.set({ ...active, refreshInterval });
    const stored = await this.ipc.invoke(IPC.dashboards.get, { id: active.id });
    if (!stored) throw new Error('This dashboard no longer exists.');
    const { id, name, category } = stored;
    const definition = { ...normalizeDashboard(stored), refreshInterval };
    await this.ipc.invoke(IPC.dashboards.upsert, { id, name, category, definition });
  }

  /** `query` is that of its address, such as "f.region=EU". */
  async openInWindow(id: string, query?: string): Promise<void> {
    await this.ipc.invoke(IPC.dashboards.openWindow, query ? { id, query } : { id });
  }

  runWorkflow(workflowId: string, name: string, input: Record<string, unknown>): Promise<Task> {
    return this.ipc.invoke(IPC.task.create, { name, workflowId, input });
  }

  /** One after the other, beside the widgets. A filter whose source fails has no options. */
  private async loadFilterOptions(
    { id, globalFilters }: DashboardDefinition,
    isLatest: () => boolean,
  ): Promise<void> {
    this.state.filterOptions.set(new Map());
    for (const filter of globalFilters) {
      if (!filter.dataSource || filter.options.length > 0) continue;
      const result = await this.ipc
        .invoke(IPC.dashboards.queryData, {
          dataSource: filter.dataSource,
          query: { metricFields: [], dimensionFields: [], filters: [], sort: [], limit: 1000 },
          widgetType: 'table',
          globalFilterValues: {},
          dashboardId: id,
        })
        .catch(() => undefined);
      if (!isLatest()) return;
      const options = filterOptionsOf(filter, result);
      this.state.filterOptions.update((all) => new Map(all).set(filter.key, options));
    }
  }
}

/** In order, with its place among the other dashboards. */
const withPlace = (stored: Dashboard): Dashboard => ({
  ...normalizeDashboard(stored),
  isDrillThroughTarget: stored.isDrillThroughTarget,
  parentDashboards: stored.parentDashboards,
  subDashboards: stored.subDashboards,
});

const asksForOtherData = (before: DashboardWidget | undefined, now: DashboardWidget) =>
  before?.type !== now.type ||
  before.dataSource !== now.dataSource ||
  before.query !== now.query ||
  before.filterBindings !== now.filterBindings;

const defaultValues = (filters: readonly GlobalFilter[]): GlobalFilterValues =>
  Object.fromEntries(
    filters
      .filter(({ defaultValue }) => defaultValue !== undefined)
      .map(({ key, defaultValue }) => [key, defaultValue]),
  );
