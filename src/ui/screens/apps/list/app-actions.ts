/*
 * Builds the menu of an app in the list and carries out what is chosen there, as well as the
 * deletion of all selected apps. Opening and running lead to other routes, while copying,
 * exporting and deleting go through `AppStore`. Those calls run inside `ToastService`, which is
 * given the notice for a failure, so the code here tells only of success. Deletions ask for
 * confirmation first. `busyId` and `deleting` mark work that is under way.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject, signal } from '@angular/core';
import { Router } from '@angular/router';

import { counted } from '#shared/text/counted';

import type { RunHistoryData } from '../../../kit/activity/history/run-history-dialog';
import type { RecordAction, RecordActions } from '../../../kit/collection/record-actions';
import { ConfirmService } from '../../../kit/confirm/confirm';
import { openDialog } from '../../../kit/dialog/open-dialog';
import { AppStore } from '../../../services/app-store';
import { type FailureNotice, ToastService } from '../../../services/toast';
import { AppListView } from './app-list-view';
import type { ListedApp } from './listed-app';

/** What the user can do with the apps of the list. */
@Injectable()
export class AppActions implements RecordActions<ListedApp> {
  private readonly store = inject(AppStore);
  private readonly view = inject(AppListView);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  private readonly router = inject(Router);
  private readonly dialog = inject(Dialog);

  readonly deleting = signal(false);
  /** The app that is being copied or exported. */
  private readonly busyId = signal<string | null>(null);

  menuItems(item: ListedApp): readonly RecordAction[] {
    // Not compared with this item's id: while one app is copied or exported, both actions are
    // disabled in the menus of all apps.
    const isBusy = this.busyId() !== null;
    return [
      { id: 'run', label: 'Run', icon: 'play', run: () => this.run(item) },
      { id: 'edit', label: 'Edit', icon: 'edit', keys: 'Enter', run: () => this.open(item) },
      {
        id: 'history',
        label: 'Run history',
        icon: 'history',
        run: () => this.openRunHistory(item),
      },
      {
        id: 'duplicate',
        label: 'Duplicate',
        icon: 'copy',
        startsGroup: true,
        disabled: isBusy,
        run: () => this.duplicate(item),
      },
      {
        id: 'export',
        label: 'Export as a file',
        icon: 'download',
        disabled: isBusy,
        run: () => this.exportBundle(item),
      },
      {
        id: 'delete',
        label: 'Delete',
        icon: 'trash',
        danger: true,
        keys: 'Delete',
        startsGroup: true,
        run: () => this.deleteApp(item.id),
      },
    ];
  }

  /**
   * Starts loading the editor's code ahead of its use. A module is loaded once, so a later import
   * of it gets the same one.
   */
  preload(): void {
    void import('../editor/app-editor');
  }

  async open({ id }: ListedApp): Promise<void> {
    await this.router.navigate(['/apps', id, 'edit']);
  }

  /** Its form opens in a new chat of the assistant. */
  async run({ app, obstacle }: ListedApp): Promise<void> {
    // An obstacle is shown as the reason, and the user stays on the list.
    if (obstacle) this.toasts.warning(`"${app.name}" can't run yet`, obstacle);
    else await this.router.navigate(['/assistant'], { queryParams: { app: app.id, newChat: 1 } });
  }

  async openRunHistory({ id, name }: ListedApp): Promise<void> {
    // Imported on demand, so the dialog's code isn't loaded with the list.
    const { RunHistoryDialogComponent } =
      await import('../../../kit/activity/history/run-history-dialog');
    await openDialog(this.dialog, RunHistoryDialogComponent, {
      ariaLabel: `Run history for ${name}`,
      autoFocus: 'dialog',
      disableClose: false,
      data: {
        title: name,
        // Passed as a function, so the dialog decides when the runs are fetched.
        loadRuns: () => this.store.runsForApp(id),
        emptyTitle: 'No runs yet',
        emptyBody:
          'Every time someone fills in this app’s form and presses Run, the submission and its result are recorded here — so you can see what was asked for, what came back, and how long it took.',
        emptyHint: 'Run it from the Apps list, or attach it to a chat in the Assistant.',
      } satisfies RunHistoryData,
    });
  }

  private duplicate({ id }: ListedApp): Promise<void> {
    return this.toasts.once(
      [this.busyId, id],
      this.tellAndRefresh('App Not Duplicated'),
      async () => {
        const copy = await this.store.duplicate(id);
        this.toasts.success('App Duplicated', `"${copy.name}" is ready to edit.`);
      },
    );
  }

  private exportBundle({ id, name }: ListedApp): Promise<void> {
    return this.toasts.once(
      [this.busyId, id],
      this.tellAndRefresh('App Not Exported'),
      async () => {
        const file = await this.store.exportBundle(id);
        // No file means that nothing was exported, and then no success is told.
        if (file) this.toasts.success('App Exported', `"${name}" is in ${file.path}`);
      },
    );
  }

  async deleteApp(id: string): Promise<void> {
    // Looked up before the question, because the name is still needed for the message after the
    // app is removed. An id that the store doesn't list ends here without a question.
    const app = this.store.apps().find((each) => each.id === id);
    if (!app) return;
    const agreed = await this.confirmations.confirm({
      title: 'Delete app?',
      message: `"${app.name}" will be permanently deleted. This cannot be undone.`,
      confirmText: 'Delete',
      danger: true,
    });
    if (!agreed) return;
    await this.toasts.orTell(this.tellAndRefresh('App Not Deleted'), async () => {
      await this.store.remove(id);
      this.toasts.success('App Deleted', `"${app.name}" was removed.`);
    });
  }

  async removeSelected(): Promise<void> {
    // A copy, taken before the question: what is deleted is what the user was asked about, even if
    // the selection changes while the dialog is open.
    const ids = [...this.view.selectedIds()];
    if (ids.length === 0 || this.deleting()) return;
    const count = counted(ids.length, 'app');
    const agreed = await this.confirmations.confirm({
      title: 'Delete selected apps?',
      message: `${count} will be permanently deleted. This cannot be undone.`,
      confirmText: 'Delete',
      danger: true,
    });
    if (!agreed) return;
    await this.toasts.once(this.deleting, 'Some Apps Were Not Deleted', async () => {
      // The selection is cleared only after the removal succeeds. If it fails, the lines below are
      // skipped and the selection is not cleared here.
      await this.store.removeMany(ids);
      this.view.clearSelection();
      this.toasts.success(`${count} deleted`);
    });
  }

  /**
   * Pairs the title of a failure with a refresh of the list, for work on a single app that may
   * have left the list out of date.
   */
  private tellAndRefresh(title: string): FailureNotice {
    return this.toasts.andRefresh(title, () => this.view.refresh());
  }
}
