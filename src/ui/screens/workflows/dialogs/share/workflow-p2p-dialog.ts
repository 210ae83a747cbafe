/*
 * Runs the two sides of a transfer in one dialog, each with its own text, busy flag and error. To
 * send, the user pastes the other person's public key and gets an encrypted text to copy; to
 * receive, they hand out their own key and paste the text that comes back. On opening, the own key
 * and the workflow to send are loaded side by side, and neither holds up the dialog. A successful
 * import closes it with the workflow, while an export leaves it open so that the text can be
 * copied.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, ElementRef, afterNextRender, inject, signal } from '@angular/core';

import { holdsTypedKeys } from '#shared/redaction/marked-keys';
import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { allSteps } from '#shared/workflow/step-tree';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { copyToClipboard } from '../../../../kit/small/clipboard';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { TabDirective, TabsDirective } from '../../../../kit/tabs/tabs';
import { failureText } from '../../../../services/failure-text';
import { ToastService } from '../../../../services/toast';
import { WorkflowStore } from '../../../../services/workflow-store';
import type { WorkflowShareData } from './open-workflow-share-dialog';

/**
 * Passes workflows from person to person as encrypted texts, by whatever way the two have. Closes with
 * a received workflow, or with null.
 */
@Component({
  selector: 'qx-workflow-p2p-dialog',
  imports: [FieldErrorComponent, IconButtonComponent, IconComponent, TabDirective, TabsDirective],
  host: { class: 'qx-dialog' },
  templateUrl: './workflow-p2p-dialog.html',
  styleUrl: './workflow-p2p-dialog.css',
})
export class WorkflowP2pDialogComponent {
  protected readonly data = inject<WorkflowShareData>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<WorkflowDefinition | null>>(DialogRef);
  private readonly store = inject(WorkflowStore);
  private readonly toasts = inject(ToastService);

  /**
   * Field initializers run in order, so data has to be declared above this.
   */
  protected readonly tab = signal(this.data.mode);

  protected readonly recipientPublicKey = signal('');
  protected readonly exporting = signal(false);
  protected readonly exportedPayload = signal('');
  protected readonly exportError = signal('');
  /** The names of the steps that hold keys, which the other person will read. */
  protected readonly stepsWithKeys = signal<readonly string[]>([]);

  /** The names of the steps that call other workflows, which the other person does not get. */
  protected readonly calls = signal<readonly string[]>([]);

  protected readonly myPublicKey = signal('');
  /**
   * Starts as true because the constructor begins to load the key at once.
   */
  protected readonly loadingKey = signal(true);
  protected readonly importPayload = signal('');
  protected readonly importing = signal(false);
  protected readonly importError = signal('');

  constructor() {
    // Neither call is awaited, and each deals with its own failure, so no rejection goes
    // unhandled.
    void this.loadKey();
    void this.lookInside();
    // Fetched here because inject needs the injection context of the constructor, which the
    // callback below no longer has.
    const dialog = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // Where the user pastes what the other one sent.
    afterNextRender(() => dialog.querySelector<HTMLElement>('textarea:not([readonly])')?.focus());
  }

  protected async encrypt(): Promise<void> {
    const { workflowId } = this.data;
    // A second click during a run does nothing, and so does a dialog that was opened without a
    // workflow.
    if (this.exporting() || !workflowId) return;
    const key = this.recipientPublicKey().trim();
    if (!key) {
      this.exportError.set("Paste the recipient's public key first.");
      return;
    }
    // Set before the first await, so that a second call cannot slip past the guard above.
    this.exporting.set(true);
    this.exportError.set('');
    // If this run fails, no text made for an earlier key is left to be copied by mistake.
    this.exportedPayload.set('');
    try {
      this.exportedPayload.set(await this.store.exportEncrypted(workflowId, key));
    } catch (error) {
      this.exportError.set(failureText(error, 'Encryption failed.'));
    } finally {
      this.exporting.set(false);
    }
  }

  protected async decrypt(): Promise<void> {
    if (this.importing()) return;
    const payload = this.importPayload().trim();
    if (!payload) {
      this.importError.set('Paste the encrypted workflow payload first.');
      return;
    }
    this.importing.set(true);
    this.importError.set('');
    try {
      const workflow = await this.store.importEncrypted(payload);
      this.toasts.success('Workflow imported', `"${workflow.name}" was decrypted and saved.`);
      // The finally block still runs after this and resets the flag.
      this.close(workflow);
    } catch (error) {
      this.importError.set(failureText(error, 'Import failed.'));
    } finally {
      this.importing.set(false);
    }
  }

  protected async copyKey(): Promise<void> {
    if (await copyToClipboard(this.myPublicKey())) this.toasts.success('Public key copied');
    else this.toasts.error('Copy failed', 'Select and copy the key manually.');
  }

  protected async copyPayload(): Promise<void> {
    const isCopied = await copyToClipboard(this.exportedPayload());
    if (isCopied) this.toasts.success('Encrypted workflow copied');
    else this.toasts.error('Copy failed', 'Select and copy the text manually.');
  }

  protected close(workflow: WorkflowDefinition | null): void {
    this.dialog.close(workflow);
  }

  private async lookInside(): Promise<void> {
    const { workflowId } = this.data;
    // A failed load counts as no workflow: both lists stay empty and the user sees no error, as
    // sending does not depend on them.
    const workflow = workflowId && (await this.store.get(workflowId).catch(() => null));
    if (!workflow) return;
    const steps = allSteps(workflow.steps);
    // Names are not made unique, so two steps called "Call" are listed twice.
    const named = (found: readonly WorkflowStep[]) => found.map(({ name }) => name);
    this.stepsWithKeys.set(named(steps.filter(({ inputs }) => holdsTypedKeys(inputs))));
    this.calls.set(named(steps.filter(({ type }) => type === 'SUB_WORKFLOW')));
  }

  private async loadKey(): Promise<void> {
    try {
      this.myPublicKey.set(await this.store.p2pPublicKey());
    } catch {
      this.exportError.set('Could not load your sharing key.');
    } finally {
      // Ends the loading state after a failure too; the key then stays empty.
      this.loadingKey.set(false);
    }
  }
}
