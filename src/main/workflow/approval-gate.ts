/*
 * Exports two functions taken from one `standIn` call, whose factory gives an empty approval list
 * and answers false for every gate.
 */
import type { PendingWorkflowApproval } from '#shared/records/task';

import { standIn } from '../standin';

export const { listPendingWorkflowApprovals, resolveWorkflowApprovalGate } = standIn(
  'Workflow approval',
  () => ({
    listPendingWorkflowApprovals: (): PendingWorkflowApproval[] => [],
    /** False when the task waits for nobody. */
    resolveWorkflowApprovalGate: (_taskId: string, _approved: boolean, _note?: string): boolean =>
      false,
  }),
);
