/*
 * Lists the workflow steps that wait for a decision and settles them. Approving and rejecting
 * share one function and differ only in a flag.
 */
import * as channels from '#shared/channels/workflow-approval';

import {
  listPendingWorkflowApprovals,
  resolveWorkflowApprovalGate,
} from '../../human-work/approval-gate';
import { routesFor } from '../handle';

export const workflowApprovalRoutes = routesFor(channels, {
  pendingApprovals: () => listPendingWorkflowApprovals(),
  approveStep: (decision) => resolve(decision, true),
  rejectStep: (decision) => resolve(decision, false),
});

function resolve(
  { note, ...gate }: { taskId: string; workItemId: string; note?: string },
  approved: boolean,
): { ok: true } {
  // A falsy result means that no gate was settled, which the user must hear of rather than get an
  // "ok".
  if (!resolveWorkflowApprovalGate(gate, approved, note)) {
    throw new Error('This approval is no longer active. Refresh the work queue.');
  }
  return { ok: true };
}
