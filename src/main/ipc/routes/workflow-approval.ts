import * as channels from '#shared/channels/workflow-approval';

import {
  listPendingWorkflowApprovals,
  resolveWorkflowApprovalGate,
} from '../../workflow/approval-gate';
import { routesFor } from '../handle';

export const workflowApprovalRoutes = routesFor(channels, {
  pendingApprovals: () => listPendingWorkflowApprovals(),
  approveStep: ({ taskId, note }) => resolve(taskId, true, note),
  rejectStep: ({ taskId, note }) => resolve(taskId, false, note),
});

function resolve(taskId: string, approved: boolean, note?: string): { ok: true } {
  if (!resolveWorkflowApprovalGate(taskId, approved, note)) {
    throw new Error('This approval is no longer active. Refresh the work queue.');
  }
  return { ok: true };
}
