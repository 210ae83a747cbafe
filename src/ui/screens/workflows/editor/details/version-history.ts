/*
 * Lets the user compare the open workflow with its saved versions and go back to one of them. The
 * versions and their snapshots come from WorkflowRecords, while this component keeps which version
 * is compared and which one is loading. Comparing and restoring both fetch through snapshotOf and
 * describe the difference through changesTo. A restore is handed to WorkflowSaving after the user
 * has confirmed it.
 */
import { Component, computed, inject, linkedSignal, signal } from '@angular/core';

import type { WorkflowVersion } from '#shared/records/workflow';
import { counted } from '#shared/text/counted';
import type { WorkflowDefinition } from '#shared/workflow/definition';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { IconComponent } from '../../../../kit/icon/icon';
import { momentText } from '../../../../kit/time/moment-text';
import { failureText } from '../../../../services/failure-text';
import { ToastService } from '../../../../services/toast';
import { OpenWorkflow, settled } from '../open-workflow';
import { PanelHeadingComponent } from '../panel-heading';
import { compareWorkflows, describeWorkflowChanges } from '../workflow-changes';
import { WorkflowSaving } from '../workflow-saving';
import { WorkflowRecords } from './workflow-records';

/** The saved states of the workflow: what each would change, and the way back to it. */
@Component({
  selector: 'qx-version-history',
  imports: [IconComponent, PanelHeadingComponent],
  templateUrl: './version-history.html',
  styleUrl: './version-history.css',
})
export class VersionHistoryComponent {
  private readonly open = inject(OpenWorkflow);
  private readonly saving = inject(WorkflowSaving);
  private readonly confirmService = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  protected readonly counted = counted;
  protected readonly records = inject(WorkflowRecords);

  protected readonly isSaving = this.saving.saving;
  protected readonly momentText = momentText;
  /** The version whose changes are shown. */
  private readonly compared = linkedSignal<
    string | null,
    { readonly version: WorkflowVersion; readonly snapshot: WorkflowDefinition } | null
  >({ source: this.open.selectedId, computation: () => null });
  protected readonly comparisonVersionId = computed(() => this.compared()?.version.id);
  protected readonly comparisonLoadingId = signal<string | null>(null);
  /**
   * Reads the current model through changesTo, so the lines follow further edits while a
   * comparison stays open.
   */
  protected readonly changeLines = computed(() => {
    const compared = this.compared();
    return compared ? this.changesTo(compared.snapshot) : [];
  });

  protected readonly about = computed(() => {
    if (this.records.versions().length > 0) return 'Restore a previously saved workflow snapshot.';
    return this.records.historyLoading() ? 'Loading saved snapshots.' : 'No saved snapshots yet.';
  });

  /**
   * Does nothing for a workflow without a stored id or while a load is running. The promise can be
   * dropped because loadHistory handles a failed request itself.
   */
  protected refresh(): void {
    const id = this.open.selectedId();
    if (id && !this.records.historyLoading()) void this.records.loadHistory(id);
  }

  /**
   * A second click on the version that is shown closes it without a request.
   */
  protected async toggleVersionComparison(version: WorkflowVersion): Promise<void> {
    if (this.comparisonVersionId() === version.id) {
      this.compared.set(null);
      return;
    }
    const id = this.open.selectedId();
    // A repeated click on a version that is still loading must not start a second request.
    if (!id || this.comparisonLoadingId() === version.id) return;
    this.comparisonLoadingId.set(version.id);
    const snapshot = await this.snapshotOf(version);
    // Another version may have been chosen during the wait. If A is loading and B is clicked, the
    // answer for A stops here and leaves the loading mark of B alone.
    if (this.comparisonLoadingId() !== version.id) return;
    this.comparisonLoadingId.set(null);
    // The mark is cleared before this check, so it also goes away when the read failed or another
    // workflow was selected meanwhile. In the latter case the snapshot must not be shown, as it
    // belongs to the workflow that was left.
    if (snapshot && this.open.selectedId() === id) this.compared.set({ version, snapshot });
  }

  /**
   * The snapshot is read before the question, because the message lists what the restore would
   * change. If it can't be read, no question is asked.
   */
  protected async restoreVersion(version: WorkflowVersion): Promise<void> {
    const snapshot = await this.snapshotOf(version);
    if (!snapshot) return;
    const question = `Restore "${version.name}" from ${momentText(version.createdAt)}?`;
    const agreed = await this.confirmService.confirm({
      title: 'Restore workflow version?',
      message: [
        question,
        '',
        ...this.changesTo(snapshot),
        ...(this.open.dirty() ? ['', 'Unsaved editor changes will be replaced.'] : []),
      ].join('\n'),
      confirmText: 'Restore',
      icon: 'history',
    });
    if (agreed) await this.saving.restoreVersion(version.id);
  }

  /**
   * Describes the way from the current model to the snapshot. The snapshot goes through settled
   * because the model did so when it was opened; otherwise adjustments to output contracts could
   * appear as changes.
   */
  private changesTo(snapshot: WorkflowDefinition): readonly string[] {
    const model = this.open.model();
    return model ? describeWorkflowChanges(compareWorkflows(model, settled(snapshot))) : [];
  }

  /**
   * Gives undefined both when no workflow is selected and when reading fails. A failure has been
   * reported by then, so callers just stop.
   */
  private async snapshotOf(version: WorkflowVersion): Promise<WorkflowDefinition | undefined> {
    const id = this.open.selectedId();
    if (!id) return undefined;
    try {
      return await this.records.loadVersionSnapshot(id, version.id);
    } catch (error) {
      this.toasts.error(failureText(error, 'This version could not be read.'));
      return undefined;
    }
  }
}
