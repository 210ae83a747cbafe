import type { Dialog } from '@angular/cdk/dialog';
import { firstValueFrom } from 'rxjs';

import type { WorkflowDefinition } from '#shared/workflow/definition';

/** Tries out single steps of the workflow as it is given. Resolves once the user is done. */
export async function openDebuggerDialog(
  dialog: Dialog,
  workflow: WorkflowDefinition,
): Promise<void> {
  const { WorkflowDebuggerComponent } = await import('./workflow-debugger');
  const opened = dialog.open<void>(WorkflowDebuggerComponent, {
    data: workflow,
    ariaLabel: `Workflow debugger for ${workflow.name}`,
    autoFocus: 'dialog',
  });
  await firstValueFrom(opened.closed, { defaultValue: undefined });
}
