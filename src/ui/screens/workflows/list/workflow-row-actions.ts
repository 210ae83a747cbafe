/*
 * Carries out what the user can do with the workflows of the list, one at a time or for all ticked
 * ones. Menu items hold functions that call the same methods as the other controls do, so rules
 * such as asking before a deletion apply either way. Work on the store runs inside the toast
 * service, which is given the title for a failure. For a single workflow, a failure also refreshes
 * the list.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject, signal } from '@angular/core';
import { Router } from '@angular/router';

import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';
import type { WorkflowSummary } from '#shared/records/workflow';
import { counted } from '#shared/text/counted';

import type { RunHistoryData } from '../../../kit/activity/history/run-history-dialog';
import type { RecordAction, RecordActions } from '../../../kit/collection/record-actions';
import { ConfirmService } from '../../../kit/confirm/confirm';
import { openDialog } from '../../../kit/dialog/open-dialog';
import { FileExports } from '../../../services/file-exports';
import { type FailureNotice, ToastService } from '../../../services/toast';
import { WorkflowStore } from '../../../services/workflow-store';
import { deleteQuestion } from '../delete-question';
import { openWorkflowShareDialog } from '../dialogs/share/open-workflow-share-dialog';
import { workflowFile } from '../workflow-file';
import { WorkflowListView } from './workflow-list-view';

/** What the user can do with the workflows of the list. */
@Injectable()
export class WorkflowRowActions implements RecordActions<WorkflowSummary> {
  private readonly store = inject(WorkflowStore);
  private readonly view = inject(WorkflowListView);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  private readonly files = inject(FileExports);
  private readonly router = inject(Router);
  private readonly dialog = inject(Dialog);

  /**
   * Covers the deletion of ticked workflows only. While it is true, removeSelected returns without
   * asking.
   */
  readonly deleting = signal(false);
  /** The workflow that is being duplicated. */
  readonly copyingId = signal<string | null>(null);

  /**
   * Reads copyingId, so items computed from this change when a duplication starts or ends. Until
   * it ends, Duplicate is disabled for every workflow, not just for the one being copied.
   */
  menuItems(workflow: WorkflowSummary): readonly RecordAction[] {
    const items: readonly RecordAction[] = [
      { id: 'edit', label: 'Edit', icon: 'edit', keys: 'Enter', run: () => this.open(workflow) },
      {
        id: 'history',
        label: 'Execution history',
        icon: 'history',
        run: () => this.openRunHistory(workflow),
      },
      {
        id: 'duplicate',
        label: 'Duplicate',
        icon: 'copy',
        disabled: this.copyingId() !== null,
        run: () => this.duplicateWorkflow(workflow),
      },
      {
        id: 'export',
        label: 'Export as a file',
        icon: 'download',
        run: () => this.exportFile(workflow),
      },
      {
        id: 'share',
        label: 'Share securely',
        icon: 'shield',
        run: () => this.openP2pExport(workflow),
      },
      {
        id: 'delete',
        label: 'Delete',
        icon: 'trash',
        danger: true,
        keys: 'Delete',
        run: () => this.confirmDelete(workflow),
      },
    ];
    // The built-in workflow keeps all the other items.
    const canDelete = workflow.id !== DEFAULT_WORKFLOW_ID;
    return items.filter(({ id }) => id !== 'delete' || canDelete);
  }

  /**
   * Fetches the code of the editor ahead of time. A module is loaded once, so a later import of it
   * reuses the result.
   */
  preload(): void {
    void import('../editor/workflow-editor');
  }

  async open({ id }: WorkflowSummary): Promise<void> {
    await this.edit(id);
  }

  private async edit(id: string): Promise<void> {
    await this.router.navigate(['/workflows', id, 'edit']);
  }

  async openRunHistory({ id, name }: WorkflowSummary): Promise<void> {
    // The code of the dialog is loaded when it is first needed, not together with the list.
    const { RunHistoryDialogComponent } =
      await import('../../../kit/activity/history/run-history-dialog');
    await openDialog(this.dialog, RunHistoryDialogComponent, {
      ariaLabel: `Execution history for ${name}`,
      autoFocus: 'dialog',
      disableClose: false,
      data: {
        title: name,
        // A function instead of the runs themselves, so the dialog opens without waiting for them
        // and can ask again.
        loadRuns: () => this.store.runsForWorkflow(id),
        emptyTitle: 'Never executed',
        emptyBody:
          'Each time this workflow runs — started by hand, by an app, by a schedule or by a trigger — the run is recorded here with its status, how long it took, and the steps it went through.',
        emptyHint: 'Run it from Tasks, attach it to an app, or give it a schedule or trigger.',
      } satisfies RunHistoryData,
    });
  }

  async duplicateWorkflow({ id }: WorkflowSummary): Promise<void> {
    const tell = this.tellAndRefresh('Workflow Not Duplicated');
    // The signal is passed along with the id it is to hold, so that copyingId can name this
    // workflow while the copy is made.
    await this.toasts.once([this.copyingId, id], tell, async () => {
      // The name in the message and the id for the editor are those of the copy, so the user goes
      // on with the copy and not with the workflow it came from.
      const copy = await this.store.duplicate(id);
      this.toasts.success('Workflow Duplicated', `"${copy.name}" is ready to edit.`);
      await this.edit(copy.id);
    });
  }

  async exportFile({ id }: WorkflowSummary): Promise<void> {
    await this.toasts.orTell(this.tellAndRefresh('Export Failed'), async () => {
      // The list holds summaries with just a step count, so the whole definition has to be fetched
      // for the file.
      const definition = await this.store.get(id);
      // Thrown so that a missing workflow ends in the same notice as any other failed export.
      if (!definition) throw new Error('Could not load that workflow to export.');
      await this.files.save(...workflowFile(definition));
    });
  }

  async openP2pExport({ id, name }: WorkflowSummary): Promise<void> {
    // The const assertion keeps the mode as the literal "export" instead of widening it to a
    // string.
    const data = { mode: 'export', workflowId: id, workflowName: name } as const;
    await openWorkflowShareDialog(this.dialog, data);
  }

  async confirmDelete({ id, name }: WorkflowSummary): Promise<void> {
    // Repeats the rule of the menu, because the Delete key on a card or row calls this method
    // without going through the menu items.
    if (id === DEFAULT_WORKFLOW_ID) return;
    const agreed = await this.confirmations.confirm(deleteQuestion(name));
    if (!agreed) return;
    await this.toasts.orTell(this.tellAndRefresh('Workflow Not Deleted'), async () => {
      await this.store.remove(id);
      this.toasts.success('Workflow Deleted', `"${name}" has been removed.`);
    });
  }

  async removeSelected(): Promise<void> {
    // Copied before the question is asked. The number in the message and the workflows removed
    // then stay the same, even if the ticks change while the dialog is open.
    const ids = [...this.view.selectedIds()];
    if (ids.length === 0 || this.deleting()) return;
    const count = counted(ids.length, 'workflow');
    const agreed = await this.confirmations.confirm({
      title: 'Delete selected workflows?',
      message: `${count} will be permanently deleted. Tasks already created keep their copy, but they can no longer be selected.`,
      confirmText: 'Delete',
      danger: true,
    });
    if (!agreed) return;
    await this.toasts.once(this.deleting, 'Workflows Not Deleted', async () => {
      await this.store.removeMany(ids);
      // Runs only after the removal has succeeded, so a failed one leaves the ticks in place for
      // another try.
      this.view.clearSelection();
      this.toasts.success('Workflows Deleted', `${count} removed.`);
    });
  }

  /**
   * A failure can mean that the list is out of date, for example when the workflow is already
   * gone, so the notice is tied to a refresh.
   */
  private tellAndRefresh(title: string): FailureNotice {
    return this.toasts.andRefresh(title, () => this.view.refresh());
  }
}
