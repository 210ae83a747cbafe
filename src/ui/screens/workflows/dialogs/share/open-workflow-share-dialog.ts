import type { Dialog } from '@angular/cdk/dialog';

import type { WorkflowDefinition } from '#shared/workflow/definition';

import { openDialog } from '../../../../kit/dialog/open-dialog';

export interface WorkflowShareData {
  /** Which side the dialog begins with. */
  readonly mode: 'export' | 'import';
  /** The workflow to send. */
  readonly workflowId?: string;
  readonly workflowName?: string;
}

/** Sends or receives a workflow as an encrypted text. Resolves with a received one, which is stored. */
export async function openWorkflowShareDialog(
  dialog: Dialog,
  data: WorkflowShareData,
): Promise<WorkflowDefinition | undefined> {
  const { WorkflowP2pDialogComponent } = await import('./workflow-p2p-dialog');
  return openDialog(dialog, WorkflowP2pDialogComponent, {
    data,
    ariaLabel: 'Share workflow securely',
  });
}
