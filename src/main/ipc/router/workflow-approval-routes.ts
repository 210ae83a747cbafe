/*
 * Lists the pending approvals and settles them. Approving and rejecting share one path and differ
 * only in the boolean they pass.
 */
import { IPC } from '#shared/channels';

import {
  listPendingWorkflowApprovals,
  resolveWorkflowApprovalGate,
} from '../../workflow/approval-gate';
import { handle } from '../handle';

/** Steps that wait until somebody approves or rejects them. */
export function registerWorkflowApprovalRoutes(): void {
  handle(IPC.workflow.pendingApprovals, () => listPendingWorkflowApprovals());
  handle(IPC.workflow.approveStep, ({ taskId, note }) => resolve(taskId, true, note));
  handle(IPC.workflow.rejectStep, ({ taskId, note }) => resolve(taskId, false, note));
}

/**
 * Turns a falsy answer from the gate into an error, so a decision that found nothing to settle is
 * not reported as done.
 */
function resolve(taskId: string, approved: boolean, note?: string): { ok: true } {
  if (!resolveWorkflowApprovalGate(taskId, approved, note)) {
    throw new Error('This approval is no longer active. Refresh the work queue.');
  }
  return { ok: true };
}
