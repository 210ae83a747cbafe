import * as channels from '#shared/channels/agent';

import { recordAudit } from '../../audit/audit';
import { metricsService } from '../../metrics/metrics-service';
import {
  getAgenticPolicyForProvider,
  setAgenticPolicyForProvider,
} from '../../agents/stored-policies';
import { routesFor } from '../handle';

export const agentRoutes = routesFor(channels, {
  setApprovalMode: ({ providerId, approvalMode }) => {
    const policy = { ...getAgenticPolicyForProvider(providerId), approvalMode };
    setAgenticPolicyForProvider(providerId, policy);
    recordAudit({
      action: 'Agent Approval Mode Changed',
      newValue: { providerId, approvalMode },
    });
    return policy;
  },
  stats: () => metricsService.agentStats(),
});
