/*
 * Brings in workflows from a form, from generation, from a file or from a share. What is created
 * or generated gets stored and opened in its editor by id. An imported file, and a generated
 * definition that could not be stored, travel through the store's draftHandoff to /workflows/new
 * instead. Creating, generating and importing run inside toasts.orTell under a title for the
 * failure, so errors have to reach it and not be swallowed on the way.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';

import type { WorkflowDefinition } from '#shared/workflow/definition';

import { AiAvailabilityService } from '../../../services/ai-availability';
import { failureText } from '../../../services/failure-text';
import { ToastService } from '../../../services/toast';
import { WorkflowStore } from '../../../services/workflow-store';
import { buildDefinition } from '../dialogs/create/build-definition';
import { openWorkflowCreateDialog } from '../dialogs/create/open-workflow-create-dialog';
import { openWorkflowGenerateDialog } from '../dialogs/generate/open-workflow-generate-dialog';
import { openWorkflowShareDialog } from '../dialogs/share/open-workflow-share-dialog';
import { parseWorkflowFile, takeFileText } from '../workflow-file';

/** The ways in which workflows come into the list. */
@Injectable()
export class NewWorkflows {
  private readonly store = inject(WorkflowStore);
  private readonly availability = inject(AiAvailabilityService);
  private readonly toasts = inject(ToastService);
  private readonly router = inject(Router);
  private readonly dialog = inject(Dialog);

  async create(): Promise<void> {
    await this.toasts.orTell('Workflow Not Created', async () => {
      const form = await openWorkflowCreateDialog(this.dialog);
      // A dialog closed without a form ends here, with nothing stored and no change of screen.
      if (!form) return;
      const { id } = await this.store.create(buildDefinition(form));
      await this.router.navigate(['/workflows', id, 'edit'], { queryParams: { tab: 'steps' } });
    });
  }

  async generate(): Promise<void> {
    // Asked before the dialog opens, so nobody describes a workflow that could not be generated.
    if (!(await this.availability.ensureConfigured())) return;
    await this.toasts.orTell('Workflow Not Saved', async () => {
      const definition = await openWorkflowGenerateDialog(this.dialog, this.store);
      if (definition) await this.keepGenerated(definition);
    });
  }

  /** One that names a template or workflow that is not there can't be stored, but mended. */
  private async keepGenerated(definition: WorkflowDefinition): Promise<void> {
    try {
      const { id } = await this.store.create(definition);
      await this.router.navigate(['/workflows', id, 'edit']);
    } catch (error) {
      // Set before the navigation, so that the draft is there when the new screen looks for it.
      this.store.draftHandoff.set(definition);
      await this.router.navigate(['/workflows/new']);
      // Thrown on after the draft is in place, so that orTell in generate still learns why storing
      // failed.
      throw error;
    }
  }

  /** The editor checks what the file holds, and the user stores it from there. */
  async importFile(chooser: HTMLInputElement): Promise<void> {
    await this.toasts.orTell('Import Failed', async () => {
      const text = await takeFileText(chooser);
      if (text === undefined) return;
      // parseJson throws before the handoff is touched, so a broken file leaves no draft behind
      // and the user stays on the list.
      this.store.draftHandoff.set(parseJson(text));
      await this.router.navigate(['/workflows/new']);
    });
  }

  async openP2pImport(): Promise<void> {
    await openWorkflowShareDialog(this.dialog, { mode: 'import' });
  }
}

function parseJson(text: string): unknown {
  try {
    return parseWorkflowFile(text);
  } catch (error) {
    throw new Error(`That file is not valid workflow JSON: ${failureText(error, 'unknown error')}`);
  }
}
