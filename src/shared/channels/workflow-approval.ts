import { z } from 'zod';

import { answers, carries, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import type { PendingWorkflowApproval } from '#shared/records/task';

export const events = eventGroup({
  /** A workflow step waits for approval. */
  workflowApprovalRequest: carries<PendingWorkflowApproval>(),
  /** An approval gate of a workflow closed, with its outcome (approved, rejected, timed out or cancelled). */
  workflowApprovalResolved: carries<{
    readonly taskId: string;
    readonly reason: 'user' | 'rejected' | 'timeout' | 'cancelled';
  }>(),
});

/** Steps that wait until somebody approves or rejects them. */
export const commands = commandGroup('workflow', {
  pendingApprovals: {},
  approveStep: {},
  rejectStep: {},
});

const decisionSchema = () =>
  z.object({ taskId: z.string(), note: z.string().max(4000).optional() });

export const contracts = () => ({
  pendingApprovals: answers<readonly PendingWorkflowApproval[]>(),
  approveStep: takes(decisionSchema).answers<{ readonly ok: true }>(),
  rejectStep: takes(decisionSchema).answers<{ readonly ok: true }>(),
});
