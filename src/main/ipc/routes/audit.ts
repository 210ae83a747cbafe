/*
 * Lists audit entries up to the given limit and lets callers read and change the settings of the
 * audit exporter, which is a separate service.
 */
import * as channels from '#shared/channels/audit';

import { listAudit } from '../../audit/audit';
import { auditExporterService } from '../../governance/audit-exporter-service';
import { routesFor } from '../handle';

export const auditRoutes = routesFor(channels, {
  list: ({ limit }) => listAudit(limit),
  exportStatus: () => auditExporterService.status(),
  exportConfigure: (configuration) => auditExporterService.updateConfiguration(configuration),
});
