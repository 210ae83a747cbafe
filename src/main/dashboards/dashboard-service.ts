import type { DashboardDefinition } from '#shared/dashboards/definition';
import { newDashboardId } from '#shared/dashboards/new-dashboard';
import { normalizeDataSource, normalizeQuery } from '#shared/dashboards/normalize-dashboard';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import { validateDashboard } from '#shared/dashboards/validate-dashboard';

import { createLogger } from '../core/logger';
import { type DashboardInput, dashboardRepo } from '../database/repos/dashboard-repo';
import { installationReceiptForResource } from '../records/installation-receipts';
import { openStandaloneWindow } from '../window/standalone-window';
import { dashboardQueryEngine, type WidgetQueryContext } from './queries/query-engine';
import { RunningQueries } from './queries/running-queries';
import { allowSource, isFromMarketplace } from './sources/marketplace-widgets';

const log = createLogger('dashboard-service');

const runningQueries = new RunningQueries();

export interface ServiceQueryContext extends WidgetQueryContext {
  /** Lets the window cancel the query. */
  readonly requestId?: string;
  /** The window that asks. */
  readonly scope?: number;
}

/** The user's dashboards, and the data that their widgets show. */
export const dashboardService = {
  list: dashboardRepo.list,
  get: dashboardRepo.get,

  /** A dashboard for a window, which then asks for the data of its widgets. */
  open(id: string): ReturnType<typeof dashboardRepo.get> {
    const dashboard = dashboardRepo.get(id);
    if (dashboard) dashboardQueryEngine.expectWidgets(dashboard.widgets);
    return dashboard;
  },

  /** The marketplace updates its own dashboards, also those that nobody may edit. */
  upsert(input: DashboardInput, { byMarketplace = false } = {}): DashboardDefinition {
    const { valid, errors, sanitized } = validateDashboard(input.definition);
    const id = input.id || Object(input.definition).id;
    const receipt = id ? installationReceiptForResource(id, 'DASHBOARD') : undefined;
    if (receipt && !receipt.allowFork && !byMarketplace) {
      throw new Error(
        'This dashboard was installed from the Marketplace with editing disabled by its publisher.',
      );
    }
    if (!valid) throw new Error(`Invalid dashboard definition: ${errors.join(', ')}`);
    const isFromElsewhere = byMarketplace || (id !== undefined && isFromMarketplace(id));
    const stored = dashboardRepo.upsert({
      ...input,
      id: id || newDashboardId(),
      name: input.name || sanitized.name,
      category: input.category || sanitized.category,
      definition: { ...sanitized, ...(isFromElsewhere && { fromMarketplace: true }) },
    });
    log.info(`Dashboard upserted successfully: ${stored.id} ("${stored.name}")`);
    return stored;
  },

  delete: dashboardRepo.delete,

  /** A copy belongs to the user, whoever published its source. It still asks before it does much. */
  duplicate(id: string, newName?: string): DashboardDefinition {
    const copy = dashboardRepo.duplicate(id, newName, isFromMarketplace(id));
    if (copy) return copy;
    throw new Error(`Dashboard with ID "${id}" could not be found to duplicate.`);
  },

  /** The data of one widget. Its source and its query may come from anywhere. */
  async queryData(
    dataSource: object,
    query: object,
    widgetType: string,
    { requestId, scope = 0, ...context }: ServiceQueryContext = {},
  ): Promise<WidgetQueryResult> {
    const run = (abortSignal?: AbortSignal) =>
      dashboardQueryEngine.executeWidgetQuery(
        normalizeDataSource(dataSource),
        normalizeQuery(query),
        widgetType,
        { ...context, abortSignal },
      );
    if (!requestId) return run(context.abortSignal);
    return runningQueries.run(scope, requestId, context.abortSignal, run);
  },

  /** A query that has ended, or never ran, is no error. */
  cancelQuery: (requestId: string, scope = 0): { readonly cancelled: boolean } => ({
    cancelled: runningQueries.cancel(scope, requestId),
  }),

  discoverSchema: (dataSource: object, signal?: AbortSignal, dashboardId?: string) =>
    dashboardQueryEngine.discoverSchema(normalizeDataSource(dataSource), signal, dashboardId),

  /** Lets the widgets of a marketplace dashboard use a source, from now on and on this computer. */
  allowSource: (dashboardId: string, dataSource: object): void =>
    allowSource(dashboardId, normalizeDataSource(dataSource)),

  /** Shows a dashboard in a window of its own. `query` is that of its address. */
  openWindow(id: string, query?: string): { readonly opened: true } {
    const dashboard = dashboardRepo.get(id);
    if (!dashboard) throw new Error('This dashboard no longer exists.');
    const address = `/dashboards/${encodeURIComponent(id)}`;
    return openStandaloneWindow({
      key: `dashboard:${id}`,
      route: query ? `${address}?${new URLSearchParams(query)}` : address,
      title: dashboard.name,
      width: 1480,
      height: 920,
      minWidth: 560,
      minHeight: 480,
    });
  },
};
