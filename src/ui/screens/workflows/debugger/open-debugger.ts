import type { Dialog } from '@angular/cdk/dialog';

import type { WorkflowDefinition } from '#shared/workflow/definition';

import { openDialog } from '../../../kit/dialog/open-dialog';

/** Tries out single steps of the workflow as it is given. Resolves once the user is done. */
export async function openDebuggerDialog(
  dialog: Dialog,
  workflow: WorkflowDefinition,
): Promise<void> {
  const { WorkflowDebuggerComponent } = await import('./workflow-debugger');
  await openDialog(dialog, WorkflowDebuggerComponent, {
    data: workflow,
    ariaLabel: `Workflow debugger for ${workflow.name}`,
    autoFocus: 'dialog',
  });
}
