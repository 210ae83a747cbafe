import type { Dialog } from '@angular/cdk/dialog';

import type { WorkflowDefinition } from '#shared/workflow/definition';

/** AWAITED: the dialogs of the header. Each of these goes once its folder stands. */

export interface AiUpdateRequest {
  readonly prompt: string;
  readonly providerId?: string;
  readonly model?: string;
}

const awaited = (what: string) => Promise.reject(new Error(`${what} is not available yet.`));

export const openAiUpdateDialog = (
  _dialog: Dialog,
  _data: {
    readonly title: string;
    readonly subtitle: string;
    readonly placeholder: string;
    readonly examples: readonly string[];
    run(request: AiUpdateRequest): Promise<WorkflowDefinition>;
  },
): Promise<WorkflowDefinition | undefined> => awaited('Improving a workflow with AI');

export const openPromotionDialog = (
  _dialog: Dialog,
  _data: { readonly workflowId: string; readonly workflowName: string },
): Promise<void> => awaited('Releasing a workflow');

export const openDebuggerDialog = (_dialog: Dialog, _data: WorkflowDefinition): Promise<void> =>
  awaited('Testing a workflow');

export const openSandboxDialog = (
  _dialog: Dialog,
  _data: {
    readonly precedingSteps: readonly { readonly outputKeys: readonly string[] }[];
    readonly variables: Readonly<Record<string, unknown>>;
  },
): Promise<void> => awaited('The expression sandbox');
