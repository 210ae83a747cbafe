import type { Dialog } from '@angular/cdk/dialog';

import { openDialog } from '../../../kit/dialog/open-dialog';

/** The stored workflow that is to be released. */
export interface PromotionDialogData {
  readonly workflowId: string;
  readonly workflowName: string;
}

/** Takes a workflow through the environments. Resolves once the user is done. */
export async function openPromotionDialog(
  dialog: Dialog,
  data: PromotionDialogData,
): Promise<void> {
  const { WorkflowPromotionComponent } = await import('./workflow-promotion');
  await openDialog(dialog, WorkflowPromotionComponent, {
    data,
    ariaLabel: `Promote ${data.workflowName}`,
  });
}
