import { answers, carries, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { ApprovalReason, PendingWorkflowApproval } from '#shared/records/task';

export const events = eventGroup({
  /** A workflow step waits for approval. */
  workflowApprovalRequest: carries<PendingWorkflowApproval>(),
  /**
   * An approval gate of a workflow closed, with its outcome (approved, rejected, timed out or
   * cancelled).
   */
  workflowApprovalResolved: carries<{
    readonly taskId: string;
    readonly reason: ApprovalReason;
  }>(),
});

/** Steps that wait until somebody approves or rejects them. */
export const commands = commandGroup('workflow', {
  pendingApprovals: {},
  approveStep: {},
  rejectStep: {},
});

const decisionSchema = () =>
  z.object({
    taskId: z.string(),
    /** Of the approval that the user saw: the task may wait for another one by now. */
    workItemId: z.string(),
    note: z.string().max(4000).optional(),
  });

export const contracts = () => ({
  pendingApprovals: answers<readonly PendingWorkflowApproval[]>(),
  approveStep: takes(decisionSchema).answers<{ readonly ok: true }>(),
  rejectStep: takes(decisionSchema).answers<{ readonly ok: true }>(),
});
