import type { Dialog } from '@angular/cdk/dialog';

import { openDialog } from '../../../../kit/dialog/open-dialog';
import type { WorkflowForm } from './workflow-form';

/** Asks for the basics of a new workflow. Resolves with nothing when the user leaves. */
export async function openWorkflowCreateDialog(dialog: Dialog): Promise<WorkflowForm | undefined> {
  const { WorkflowCreateDialogComponent } = await import('./workflow-create-dialog');
  return openDialog(dialog, WorkflowCreateDialogComponent, { ariaLabel: 'New workflow' });
}
