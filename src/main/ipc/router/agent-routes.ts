/*
 * Passes the approval mode of agents, their statistics and the records of their runs between the
 * window and the services that hold them. Only the change of approval mode has steps of its own:
 * it reads the policy, stores it, audits it and answers with it.
 */
import { IPC } from '#shared/channels';

import { recordAudit } from '../../audit/audit';
import { metricsService } from '../../metrics/metrics-service';
import { agentRunObservatoryService } from '../../observability/agent-run-observatory-service';
import {
  getAgenticPolicyForProvider,
  setAgenticPolicyForProvider,
} from '../../providers/agent-policies';
import { handle } from '../handle';

/** What agents may do, and what they did. */
export function registerAgentRoutes(): void {
  handle(IPC.agent.setApprovalMode, ({ providerId, approvalMode }) => {
    // The spread comes first, so the other fields of the stored policy survive and the new mode
    // wins over the old one.
    const policy = { ...getAgenticPolicyForProvider(providerId), approvalMode };
    setAgenticPolicyForProvider(providerId, policy);
    // Comes after the store, so a setter that throws leaves no entry about a change that never
    // happened.
    recordAudit({
      action: 'Agent Approval Mode Changed',
      newValue: { providerId, approvalMode },
    });
    return policy;
  });
  handle(IPC.agent.stats, () => metricsService.agentStats());

  handle(IPC.project.observabilityScopeRuns, ({ scopeType, scopeId, limit }) =>
    agentRunObservatoryService.listScope(scopeType, scopeId, limit),
  );
  handle(IPC.project.observabilityRun, ({ runId }) => agentRunObservatoryService.detail(runId));
}
