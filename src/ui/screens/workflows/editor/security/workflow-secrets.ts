/*
 * Lists, stores and deletes the secrets of the open workflow over IPC, and reports failures and
 * finished changes as toasts. Saving and deleting note the workflow id before they wait, and
 * afterwards fetch the list anew instead of patching it. A change of the selected workflow empties
 * the list, and an answer overtaken by a later request is dropped.
 */
import { Injectable, inject, linkedSignal, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { SecretKeyEntry } from '#shared/records/secret';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { LatestRequest } from '../../../../services/latest-request';
import { ToastService } from '../../../../services/toast';
import { OpenWorkflow } from '../open-workflow';

/** The names of the open workflow's secrets. Their values are stored at once, and never come back. */
@Injectable()
export class WorkflowSecrets {
  private readonly open = inject(OpenWorkflow);
  private readonly ipc = inject(IpcClient);
  private readonly confirmService = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  private readonly request = new LatestRequest();

  /**
   * Falls back to an empty list as soon as another workflow is selected, so the names of the one
   * before do not linger until a load fills it.
   */
  readonly workflowSecrets = linkedSignal<string | null, readonly SecretKeyEntry[]>({
    source: this.open.selectedId,
    computation: () => [],
  });
  readonly secretsLoading = signal(false);
  readonly saving = signal(false);

  async load(workflowId: string): Promise<void> {
    const isLatest = this.request.begin();
    this.secretsLoading.set(true);
    try {
      const secrets = await this.ipc.invoke(IPC.secrets.list, { workflowId });
      if (isLatest()) this.workflowSecrets.set(secrets);
    } catch (error) {
      // A failure that a later load has overtaken must neither empty that load's list nor raise a
      // toast.
      if (!isLatest()) return;
      this.workflowSecrets.set([]);
      this.toasts.error(failureText(error, 'The secrets could not be listed.'));
    } finally {
      // Without this check an overtaken request would end the loading state while the newer one
      // still runs.
      if (isLatest()) this.secretsLoading.set(false);
    }
  }

  /** Answers whether it was stored. */
  async saveWorkflowSecret(name: string, text: string): Promise<boolean> {
    const workflowId = this.open.selectedId();
    const [key, value] = [name.trim(), text.trim()];
    // Text of nothing but spaces counts as empty after trimming. A second call during a running
    // save answers false, without a toast.
    if (!workflowId || !key || !value || this.saving()) return false;
    this.saving.set(true);
    try {
      await this.ipc.invoke(IPC.secrets.set, { workflowId, key, value });
      this.toasts.success(`Secret "${key}" saved for this workflow.`);
    } catch (error) {
      this.toasts.error(failureText(error, 'The secret could not be saved.'));
      return false;
    } finally {
      this.saving.set(false);
    }
    // Runs after the secret is stored. A list that cannot be fetched is reported by load itself,
    // and the answer stays true.
    await this.reload(workflowId);
    return true;
  }

  async deleteWorkflowSecret(key: string): Promise<void> {
    const workflowId = this.open.selectedId();
    if (!workflowId) return;
    // The id was read before the question, so the deletion concerns the workflow that the user was
    // asked about, even when the selection changes meanwhile.
    const agreed = await this.confirmService.confirm({
      title: 'Delete workflow secret?',
      message: `Delete "${key}" from this workflow? Steps using {{ secrets.${key} }} will receive an empty value unless a legacy global secret with the same name exists.`,
      confirmText: 'Delete',
      danger: true,
    });
    if (!agreed) return;
    try {
      await this.ipc.invoke(IPC.secrets.delete, { workflowId, key });
      this.toasts.success(`Secret "${key}" deleted.`);
    } catch (error) {
      this.toasts.error(failureText(error, 'The secret could not be deleted.'));
      return;
    }
    await this.reload(workflowId);
  }

  private async reload(workflowId: string): Promise<void> {
    // After a switch to another workflow, listing this one would put its names under the wrong
    // workflow.
    if (this.open.selectedId() === workflowId) await this.load(workflowId);
  }
}
