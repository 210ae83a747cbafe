/*
 * Serves dashboards from storage to screen: editing, querying data, exporting and AI drafting.
 * Queries and their cancellation are tied to the window that sent them, and exports also act on
 * that window. The sample installer and the drafting functions are used as handlers directly.
 */
import * as channels from '#shared/channels/dashboards';

import { installDemoAnalytics } from '../../bootstrap/demo-analytics/demo-analytics';
import { dashboardService } from '../../dashboards/dashboard-service';
import { dashboardDrafts } from '../../dashboards/drafting/dashboard-drafts';
import { exportDashboard, saveWidgetData } from '../../dashboards/export/export-dashboard';
import { routesFor } from '../handle';

export const dashboardsRoutes = routesFor(channels, {
  openWindow: ({ id, query }) => dashboardService.openWindow(id, query),
  installSamples: installDemoAnalytics,
  list: (options) => dashboardService.list(options),
  // Goes through open, not a plain read, so whatever the service does on opening a dashboard
  // happens here too.
  get: ({ id }) => dashboardService.open(id),
  upsert: (input) => dashboardService.upsert(input),
  delete: ({ id }) => dashboardService.delete(id),
  duplicate: ({ id, newName }) => dashboardService.duplicate(id, newName),
  // The window id scopes the request id, and cancelQuery must pass the same scope: request r1
  // started in window 1 is not addressed by a cancel from window 2. The abort signal is a second
  // way to stop the query.
  queryData: (
    { dataSource, query, widgetType, globalFilterValues, requestId, dashboardId },
    { window, signal },
  ) =>
    dashboardService.queryData(dataSource, query, widgetType, {
      globalFilterValues,
      requestId,
      dashboardId,
      scope: window.id,
      abortSignal: signal,
    }),
  cancelQuery: ({ requestId }, { window }) => dashboardService.cancelQuery(requestId, window.id),
  discoverSchema: ({ dataSource, dashboardId }, { signal }) =>
    dashboardService.discoverSchema(dataSource, signal, dashboardId),
  allowSource: ({ dashboardId, dataSource }) =>
    dashboardService.allowSource(dashboardId, dataSource),
  export: (page, { window }) => exportDashboard(window, page),
  saveFile: (file, { window }) => saveWidgetData(window, file),
  aiClarify: dashboardDrafts.clarify,
  aiGenerate: dashboardDrafts.generate,
  aiRefine: dashboardDrafts.refine,
});
