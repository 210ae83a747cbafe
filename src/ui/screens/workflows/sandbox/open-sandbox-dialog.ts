import type { Dialog } from '@angular/cdk/dialog';

import type { JsonRecord } from '#shared/workflow/json-value';

import { openDialog } from '../../../kit/dialog/open-dialog';

/** What the sandbox starts with. */
export interface SandboxDialogData {
  /** Templates of a workflow are tried when these are given, else expressions of fields. */
  readonly precedingSteps?: readonly { readonly outputKeys?: readonly string[] }[];
  readonly initialExpression?: string;
  readonly initialContext?: JsonRecord;
  readonly variables?: JsonRecord;
}

/** Shows what expressions yield for sample data. Resolves once the user is done. */
export async function openSandboxDialog(
  dialog: Dialog,
  data: SandboxDialogData = {},
): Promise<void> {
  const { WorkflowExpressionSandboxDialogComponent } = await import('./expression-sandbox');
  await openDialog(dialog, WorkflowExpressionSandboxDialogComponent, {
    data,
    ariaLabel: 'Expression Sandbox',
    autoFocus: 'textarea',
  });
}
