/*
 * Serves metrics, hardware details and a connectivity check, and clears the agent error history
 * with an audit entry.
 */
import * as channels from '#shared/channels/metrics';

import { recordAudit } from '../../audit/audit';
import { diagnosticsService } from '../../diagnostics/diagnostics-service';
import { checkExternalConnectivity } from '../../metrics/connectivity';
import { metricsService } from '../../metrics/metrics-service';
import { CLOUD_ADDRESS } from '../../network/cloud-address';
import { routesFor } from '../handle';

export const metricsRoutes = routesFor(channels, {
  clearAgentErrors: () => {
    const result = metricsService.clearAgentErrors();
    // Recorded after the clearing, so a clearing that throws leaves no entry, and the entry holds
    // its result.
    recordAudit({ action: 'Agent Error History Cleared', newValue: result });
    return result;
  },
  dashboard: () => metricsService.dashboard(),
  system: () => metricsService.system(),
  health: () => metricsService.health(),
  hardware: () => diagnosticsService.getHardware(),
  // The two undefined arguments leave those parameters at their defaults, if they have any; only
  // the third is chosen here.
  checkConnectivity: () => checkExternalConnectivity(undefined, undefined, CLOUD_ADDRESS),
});
