import type { Dialog } from '@angular/cdk/dialog';

/** AWAITED: the dialogs of the header. Each of these goes once its folder stands. */

const awaited = (what: string) => Promise.reject(new Error(`${what} is not available yet.`));

export const openPromotionDialog = (
  _dialog: Dialog,
  _data: { readonly workflowId: string; readonly workflowName: string },
): Promise<void> => awaited('Releasing a workflow');

export const openSandboxDialog = (
  _dialog: Dialog,
  _data: {
    readonly precedingSteps: readonly { readonly outputKeys: readonly string[] }[];
    readonly variables: Readonly<Record<string, unknown>>;
  },
): Promise<void> => awaited('The expression sandbox');
