import type { Dialog } from '@angular/cdk/dialog';

import type { WorkflowDefinition } from '#shared/workflow/definition';

import { openDialog } from '../../../kit/dialog/open-dialog';

export interface DebuggerData {
  readonly workflow: WorkflowDefinition;
  /** The step to begin with, if it is not the first. */
  readonly stepId?: string | undefined;
}

/** Tries out single steps of the workflow as it is given. Resolves once the user is done. */
export async function openDebuggerDialog(
  dialog: Dialog,
  workflow: WorkflowDefinition,
  stepId?: string,
): Promise<void> {
  const { WorkflowDebuggerComponent } = await import('./workflow-debugger');
  await openDialog(dialog, WorkflowDebuggerComponent, {
    data: { workflow, stepId } satisfies DebuggerData,
    ariaLabel: `Workflow debugger for ${workflow.name}`,
    autoFocus: 'dialog',
  });
}
