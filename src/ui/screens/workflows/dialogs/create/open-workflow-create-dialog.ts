import type { Dialog } from '@angular/cdk/dialog';
import { firstValueFrom } from 'rxjs';

import type { WorkflowForm } from './workflow-form';

/** Asks for the basics of a new workflow. Resolves with nothing when the user leaves. */
export async function openWorkflowCreateDialog(dialog: Dialog): Promise<WorkflowForm | null> {
  const { WorkflowCreateDialogComponent } = await import('./workflow-create-dialog');
  const { closed } = dialog.open<WorkflowForm | null>(WorkflowCreateDialogComponent, {
    ariaLabel: 'New workflow',
  });
  return (await firstValueFrom(closed, { defaultValue: null })) ?? null;
}
