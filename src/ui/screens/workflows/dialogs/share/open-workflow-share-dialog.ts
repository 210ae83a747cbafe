import type { Dialog } from '@angular/cdk/dialog';
import { firstValueFrom } from 'rxjs';

import type { WorkflowDefinition } from '#shared/workflow/definition';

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
): Promise<WorkflowDefinition | null> {
  const { WorkflowP2pDialogComponent } = await import('./workflow-p2p-dialog');
  const { closed } = dialog.open<WorkflowDefinition | null>(WorkflowP2pDialogComponent, {
    data,
    ariaLabel: 'Share workflow securely',
  });
  return (await firstValueFrom(closed, { defaultValue: null })) ?? null;
}
