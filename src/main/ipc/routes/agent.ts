/*
 * Binds the agent channels to the approval gate, the pending requests, the stored approval mode,
 * the command check and the agent statistics. Handlers unpack their input and pass it on; a change
 * of approval mode also leaves an audit record.
 */
import { checkCommandAgainstPolicy } from '#shared/agent/permissions';
import * as channels from '#shared/channels/agent';

import {
  agentRequestService,
  resolveApprovalGate,
} from '../../agents/requests/agent-request-service';
import { setAgentApprovalMode } from '../../policy/stored-policies';
import { recordAudit } from '../../audit/audit';
import { metricsService } from '../../metrics/metrics-service';
import { routesFor } from '../handle';

/**
 * The outer call fixes the verdict when the routes are built, the inner one takes the task id of
 * each request. The reply is ok whatever the gate returns, so callers learn nothing about its
 * outcome.
 */
const settleApproval =
  (approved: boolean) =>
  ({ taskId }: { readonly taskId: string }) => {
    resolveApprovalGate(taskId, approved);
    return { ok: true } as const;
  };

export const agentRoutes = routesFor(channels, {
  approveAction: settleApproval(true),
  rejectAction: settleApproval(false),
  pendingRequests: ({ scopeId }) => agentRequestService.pending(scopeId),
  answerRequest: (answer) => ({ answered: agentRequestService.answer(answer) }),
  setApprovalMode: ({ providerId, approvalMode }) => {
    const policy = setAgentApprovalMode(providerId, approvalMode);
    // Comes after the policy call, so a throw there leaves no audit entry for a change that
    // failed.
    recordAudit({
      action: 'Agent Approval Mode Changed',
      newValue: { providerId, approvalMode },
    });
    return policy;
  },
  checkCommand: ({ policy, command }) => checkCommandAgainstPolicy(policy, command),
  stats: () => metricsService.agentStats(),
});
