/*
 * Declares the commands that list the waiting workflow steps and decide on them, with approval and
 * rejection sharing one input.
 */
import { z } from 'zod';

import { IPC } from '#shared/channels';
import { answers, takes } from '#shared/commands/declare';
import type { PendingWorkflowApproval } from '#shared/records/task';

/**
 * Names the task but no step. The note is optional for a rejection too.
 */
const decisionSchema = () =>
  z.object({ taskId: z.string(), note: z.string().max(4000).optional() });

/** Steps that wait until somebody approves or rejects them. */
export const workflowApprovalCommands = {
  [IPC.workflow.pendingApprovals]: answers<readonly PendingWorkflowApproval[]>(),
  [IPC.workflow.approveStep]: takes(decisionSchema).answers<{ readonly ok: true }>(),
  [IPC.workflow.rejectStep]: takes(decisionSchema).answers<{ readonly ok: true }>(),
};
