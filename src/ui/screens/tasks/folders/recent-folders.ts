import { Injectable, inject, signal } from '@angular/core';

import type { RecentFolder } from '#shared/records/workspace';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { TaskStore } from '../../../services/task-store';
import { ToastService } from '../../../services/toast';

type Folders = readonly RecentFolder[];

/** The folders that the user worked in last, and the system's own choice of another one. */
@Injectable()
export class RecentFolders {
  private readonly store = inject(TaskStore);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  private readonly state = signal<Folders>([]);

  /** The last one first. */
  readonly recentFolders = this.state.asReadonly();

  async load(): Promise<void> {
    this.state.set(await this.store.recentFolders());
  }

  /** Nothing when the user chose none. */
  async pick(): Promise<string | undefined> {
    return this.toasts.orTell(
      'Folder Not Chosen',
      async () => (await this.store.selectFolder()) ?? '',
    );
  }

  /** Shows it in the system's file manager. `id` names a folder, a task or a schedule. */
  async open(id: string): Promise<void> {
    await this.toasts.orTell('Folder Not Opened', () => this.store.openWorkspace(id));
  }

  /** Resolves with whether the user agreed, and it is forgotten. */
  async remove({ name, path }: RecentFolder): Promise<boolean> {
    const isSure = await this.confirmations.confirm({
      title: 'Remove Recent Folder',
      message: `Are you sure you want to remove "${name}" from recent project folders?`,
      confirmText: 'Remove',
      cancelText: 'Cancel',
      danger: true,
    });
    if (!isSure) return false;
    return this.replace(() => this.store.removeRecentFolder(path));
  }

  async clear(): Promise<void> {
    const isSure = await this.confirmations.confirm({
      title: 'Clear Recent Folders',
      message: 'Are you sure you want to clear all recent project folders from history?',
      confirmText: 'Clear All',
      cancelText: 'Cancel',
      danger: true,
    });
    if (isSure) await this.replace(() => this.store.clearRecentFolders());
  }

  private async replace(change: () => Promise<Folders>): Promise<boolean> {
    const folders = await this.toasts.orTell('Recent Folders Not Changed', change);
    if (folders) this.state.set(folders);
    return folders !== undefined;
  }
}
