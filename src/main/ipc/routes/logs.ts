/*
 * Relays log queries and exports to logsService, and support bundles to diagnosticsService
 * together with the current app info.
 */
import * as channels from '#shared/channels/logs';

import { diagnosticsService } from '../../diagnostics/diagnostics-service';
import { logsService } from '../../logs/logs-service';
import { appInfo } from '../app-info';
import { routesFor } from '../handle';

export const logsRoutes = routesFor(channels, {
  // The same query as search, with the limit as its sole criterion.
  get: ({ limit }) => logsService.query({ limit }),
  search: (query) => logsService.query(query),
  export: (query) => logsService.export(query),
  openExport: ({ path, mode }) => logsService.openExport(path, mode),
  exportSupportBundle: () => diagnosticsService.exportSupportBundle(appInfo()),
  readExport: ({ path, limit }) => logsService.readExport(path, limit),
});
