/*
 * Connects the audit channels to the list of entries and to the exporter. The handlers keep no
 * state: a limit or a configuration goes on as it came, and the answer is whatever the service
 * returns.
 */
import { IPC } from '#shared/channels';

import { listAudit } from '../../audit/audit';
import { auditExporterService } from '../../governance/audit-exporter-service';
import { handle } from '../handle';

/** The audit trail, and its copy at a log collector. */
export function registerAuditRoutes(): void {
  handle(IPC.audit.list, ({ limit }) => listAudit(limit));
  handle(IPC.audit.exportStatus, () => auditExporterService.status());
  handle(IPC.audit.exportConfigure, (configuration) =>
    auditExporterService.updateConfiguration(configuration),
  );
}
