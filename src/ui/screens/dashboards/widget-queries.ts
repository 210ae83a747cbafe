import { inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type {
  DashboardDefinition,
  DashboardWidget,
  WidgetQuery,
} from '#shared/dashboards/definition';
import { type GlobalFilterValues, applyDashboardFilters } from '#shared/dashboards/filters';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import { isStaticWidget } from '#shared/dashboards/widget-types';

import { failureText } from '../../services/failure-text';
import { IpcClient, IpcError } from '../../services/ipc-client';

/** What is known of the data of a widget. An older result stays beside the error of a newer query. */
export interface WidgetState {
  readonly result?: WidgetQueryResult;
  readonly loading?: boolean;
  readonly error?: string;
  /** Tells what can be done about the error. */
  readonly errorCode?: string;
}

/** The user has to allow the widget to read its source. */
export const needsPermission = (state: WidgetState | undefined): boolean =>
  state?.errorCode === 'DASHBOARD_SOURCE_NOT_ALLOWED';

/** What it reads from isn't installed. */
export const needsConnector = (state: Pick<WidgetState, 'errorCode'>): boolean =>
  state.errorCode === 'DASHBOARD_CONNECTOR_MISSING';

interface Query {
  readonly widget: DashboardWidget;
  readonly requestId: string;
}

/** Keeps one dashboard from flooding the databases behind it. */
const MOST_AT_ONCE = 4;

/** Reads the data of widgets, a few at once, in order. Of one widget only the newest query counts. */
export class WidgetQueries {
  private readonly ipc = inject(IpcClient);
  private readonly known = signal<ReadonlyMap<string, WidgetState>>(new Map());
  private readonly lastArrival = signal<number | undefined>(undefined);
  /** By the id of the widget. */
  private readonly current = new Map<string, Query>();
  /** The dashboard that each widget's state is of. */
  private readonly owners = new Map<string, string>();
  private readonly running = new Set<Query>();
  private waiting: Query[] = [];
  private sequence = 0;

  /** By the id of the widget. */
  readonly states = this.known.asReadonly();
  /** When the newest data came, in epoch milliseconds. */
  readonly lastUpdatedAt = this.lastArrival.asReadonly();

  constructor(
    private readonly filterValues: () => GlobalFilterValues,
    private readonly dashboard: () => DashboardDefinition | undefined,
  ) {}

  isUnderWay(widgetId: string): boolean {
    return this.current.has(widgetId);
  }

  run(widget: DashboardWidget): void {
    if (isStaticWidget(widget.type)) return;
    this.cancel(widget.id);
    const requestId = `${widget.id.slice(0, 80)}:${++this.sequence}`;
    const query = { widget, requestId };
    this.current.set(widget.id, query);
    this.change(widget.id, { loading: true, error: undefined, errorCode: undefined });
    this.waiting.push(query);
    this.startWaiting();
  }

  cancelAll(): void {
    this.waiting = [];
    for (const widgetId of this.current.keys()) this.cancel(widgetId);
    this.lastArrival.set(undefined);
  }

  /** Turns to a dashboard, whose earlier results stay. Widgets of a copy have the same ids. */
  open({ id, widgets }: DashboardDefinition): void {
    const states = new Map(this.known());
    for (const widget of widgets) {
      if (this.owners.get(widget.id) !== id) states.delete(widget.id);
      this.owners.set(widget.id, id);
    }
    this.known.set(states);
  }

  /** A cancelled query holds no place, and its late answer is dropped. */
  cancel(widgetId: string): void {
    const query = this.current.get(widgetId);
    if (!query) return;
    this.current.delete(widgetId);
    this.waiting = this.waiting.filter((other) => other !== query);
    if (!this.running.delete(query)) return;
    const { requestId } = query;
    this.ipc.invoke(IPC.dashboards.cancelQuery, { requestId }).catch(() => undefined);
    this.startWaiting();
  }

  private startWaiting(): void {
    while (this.running.size < MOST_AT_ONCE) {
      const query = this.waiting.shift();
      if (!query) return;
      this.running.add(query);
      void this.ask(query);
    }
  }

  private async ask(query: Query): Promise<void> {
    const { widget, requestId } = query;
    let news: WidgetState;
    try {
      news = { result: await this.readOnce(widget, requestId) };
    } catch (error) {
      news = {
        error: failureText(error, 'Failed to load widget data.'),
        errorCode: error instanceof IpcError ? error.code : undefined,
      };
    }
    this.running.delete(query);
    if (this.current.get(widget.id) === query) {
      this.current.delete(widget.id);
      this.change(widget.id, { ...news, loading: false });
      if (news.result) this.lastArrival.set(Date.now());
    }
    this.startWaiting();
  }

  readOnce(widget: DashboardWidget, requestId?: string): Promise<WidgetQueryResult> {
    const globalFilterValues = this.filterValues();
    const dashboard = this.dashboard();
    return this.ipc.invoke(IPC.dashboards.queryData, {
      dataSource: widget.dataSource,
      query: applyDashboardFilters(
        withMappedTime(widget),
        widget.filterBindings,
        globalFilterValues,
        dashboard?.globalFilters ?? [],
      ),
      widgetType: widget.type,
      globalFilterValues,
      ...(requestId && { requestId }),
      dashboardId: dashboard?.id,
    });
  }

  private change(widgetId: string, news: WidgetState): void {
    this.known.update((states) =>
      new Map(states).set(widgetId, { ...states.get(widgetId), ...news }),
    );
  }
}

/** Only the widget knows which field tells the time of its events. */
function withMappedTime({ type, query, displayOptions }: DashboardWidget): WidgetQuery {
  const field = type === 'timeline' && !query.sort[0] && displayOptions.fieldMap?.time;
  return field ? { ...query, sort: [{ field, direction: 'desc' }] } : query;
}
