/*
 * Opens the dialogs for updating with AI, promoting, debugging, trying in the sandbox and
 * publishing. The actions first check whether the state of the editor allows them, and stop with
 * or without a toast if not. Promotion and publishing pass on an id, so they demand a saved
 * workflow without pending changes, while the debugger and the sandbox receive the content of the
 * editor. Only the AI update brings something back into the editor.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject } from '@angular/core';

import { IPC } from '#shared/channels';
import { stepResultKeys } from '#shared/workflow/step-result-keys';
import { allSteps } from '#shared/workflow/step-tree';
import { validateWorkflow, workflowSchema } from '#shared/workflow/workflow-schema';

import { openAiUpdateDialog } from '../../../kit/ai-questions/open-ai-dialogs';
import type { PublishDialogData } from '../../../kit/marketplace/publish-dialog';
import { AiAvailabilityService } from '../../../services/ai-availability';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import { WorkflowStore } from '../../../services/workflow-store';
import { openDebuggerDialog } from '../debugger/open-debugger';
import { openPromotionDialog } from '../release/open-promotion-dialog';
import { openSandboxDialog } from '../sandbox/open-sandbox-dialog';
import { OpenWorkflow, settled } from './open-workflow';
import { compareWorkflows, describeWorkflowChanges } from './workflow-changes';
import { WorkflowOpening } from './workflow-opening';

const AI_UPDATE = {
  title: 'Update workflow with AI',
  subtitle: 'Refine steps, prompts, mappings, and outputs while keeping the workflow valid.',
  placeholder:
    'e.g. Add an HTTP lookup before the AI step, then render the combined result as a Markdown report.',
  examples: [
    'Add a final notification step with a concise success message',
    'Improve all AI prompts and make output keys consistent',
    'Add document export after the template render step',
  ],
};

/** What the header offers for the open workflow, each in a dialog of its own. */
@Injectable()
export class WorkflowActions {
  private readonly open = inject(OpenWorkflow);
  private readonly opening = inject(WorkflowOpening);
  private readonly store = inject(WorkflowStore);
  private readonly availability = inject(AiAvailabilityService);
  private readonly ipc = inject(IpcClient);
  private readonly dialog = inject(Dialog);
  private readonly toasts = inject(ToastService);
  /**
   * Shared by the dialogs that are opened through orTell. Publishing has a message of its own.
   */
  private readonly tellWhy = (error: unknown) =>
    this.toasts.error(failureText(error, 'This could not be opened.'));

  /** The answer is only put into the editor: the user looks at it, and then saves. */
  async updateWithAi(): Promise<void> {
    if (!(await this.availability.ensureConfigured())) return;
    const definition = this.open.currentObject();
    if (definition === undefined) return;
    const validation = validateWorkflow(definition);
    // Put into the shared state, so the errors are listed in the editor too, and a valid result
    // replaces an older one.
    this.open.validation.set(validation);
    if (!validation.valid) {
      this.toasts.error('Fix validation errors before updating this workflow with AI.');
      return;
    }
    // This one object serves both as the start of the AI request and as the base of the comparison
    // later on.
    const before = workflowSchema.parse(definition);
    // Noted before the dialog opens; it tells later whether the user is still with the same
    // workflow.
    const { visit } = this.open;
    await this.toasts.orTell(this.tellWhy, async () => {
      const after = await openAiUpdateDialog(this.dialog, {
        ...AI_UPDATE,
        // The dialog calls this with the user's request, and its signal is passed on to the store.
        run: (request, signal) => this.store.refine({ current: before, ...request }, signal),
      });
      // Nothing came back, or the user went elsewhere meanwhile. Going on would put the answer
      // into the wrong workflow.
      if (!after || visit !== this.open.visit) return;
      // Each update is a new version, also one that changed nothing.
      const { workflowVersion } = before;
      // The old version number is laid over the answer for the comparison only. With 4 before and
      // 5 after, an otherwise equal workflow would count as changed. The editor is given the
      // answer with its own number.
      const changes = compareWorkflows(settled(before), settled({ ...after, workflowVersion }));
      if (changes.totalChanges === 0) {
        this.toasts.info('Nothing was changed', 'Say in other words what should be different.');
        return;
      }
      // When the answer is not taken over, the tab stays as it is and no success is reported.
      if (!(await this.opening.take(after))) return;
      this.open.setTab('steps');
      this.toasts.success(
        `AI update applied — ${describeWorkflowChanges(changes).join(' · ')}. Review and save when ready.`,
      );
    });
  }

  async openPromotion(): Promise<void> {
    const model = this.open.model();
    if (!model || !this.open.selectedId()) return;
    // The dialog is given just the id and the name, so edits that are not saved would not be part
    // of what is promoted.
    if (this.open.dirty()) {
      this.toasts.error(
        'Save this workflow before promoting it so the release fingerprint is exact.',
      );
      return;
    }
    const { id: workflowId, name: workflowName } = model;
    await this.toasts.orTell(this.tellWhy, () =>
      openPromotionDialog(this.dialog, { workflowId, workflowName }),
    );
  }

  /** Tests what stands in the editor, saved or not. */
  async openDebugger(): Promise<void> {
    const model = this.open.model();
    const id = this.open.selectedId();
    if (!model || !id) return;
    // The model is passed whole, including unsaved edits, but under the id of the selected
    // workflow.
    await this.toasts.orTell(this.tellWhy, () => openDebuggerDialog(this.dialog, { ...model, id }));
  }

  async openSandbox(): Promise<void> {
    const model = this.open.model();
    // No selected id is needed here, so a workflow that was never saved can be tried as well.
    if (!model) return;
    // Nested steps are flattened into one list, and each is reduced to the keys of its results.
    const precedingSteps = allSteps(model.steps).map((step) => ({
      outputKeys: stepResultKeys(step),
    }));
    await this.toasts.orTell(this.tellWhy, () =>
      openSandboxDialog(this.dialog, { precedingSteps, variables: model.variables }),
    );
  }

  async publishToMarketplace(): Promise<void> {
    const model = this.open.model();
    // Asked before the pending changes, so that a workflow that was never saved gets the message
    // that fits it.
    if (!this.open.selectedId()) {
      this.toasts.error('Save this workflow before publishing it.');
      return;
    }
    if (this.open.dirty()) {
      this.toasts.error(
        'Save your latest changes before publishing so Marketplace receives exactly what you reviewed.',
      );
      return;
    }
    if (!model) return;
    const { id, name, description } = model;
    try {
      // Only the id is sent, not the content of the editor, which is why pending changes were
      // refused above.
      const bundle = await this.ipc.invoke(IPC.workflow.marketplaceBundle, { id });
      // Loaded on demand, so the dialog's code is fetched only when someone publishes. It stands
      // inside the try, so a failed load is reported like a failed bundle.
      const { PublishToMarketplaceDialogComponent } =
        await import('../../../kit/marketplace/publish-dialog');
      this.dialog.open(PublishToMarketplaceDialogComponent, {
        ariaLabel: 'Publish workflow to marketplace',
        data: {
          type: 'WORKFLOW',
          name,
          description,
          payloadJson: String(bundle),
          resourceId: id,
        } satisfies PublishDialogData,
      });
    } catch (error) {
      this.toasts.error(
        failureText(error, 'Could not prepare the workflow and its templates for Marketplace.'),
      );
    }
  }
}
