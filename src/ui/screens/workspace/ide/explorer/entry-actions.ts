/*
 * Carries out what the user asks of entries in the explorer: each action asks for what it needs,
 * changes the files through TaskStore, then brings the tree and the rest of the workspace up to
 * date. ExplorerTree holds the selection, the open folders and the name line; the clipboard
 * service holds what was cut or copied. Effects outside the tree go through the callbacks given to
 * tell. The file change comes first in each action, so when it fails the steps after it are
 * skipped and the user is told instead.
 */
import { Injectable, computed, inject } from '@angular/core';

import type { WorkspaceTreeNode } from '#shared/records/workspace';

import { copyToClipboard } from '../../../../kit/small/clipboard';
import { failureText } from '../../../../services/failure-text';
import { TaskStore } from '../../../../services/task-store';
import { type FailureNotice, ToastService } from '../../../../services/toast';
import { baseName } from '../../base-name';
import { WorkspaceQuestions } from '../questions';
import { ExplorerClipboardService } from './explorer-clipboard';
import { joinPath, parentOf } from './explorer-rows';
import { ExplorerTree } from './explorer-tree';

/** What follows a change of the files. */
export interface AfterChange {
  /** A file that was created, renamed or moved shows in the editor. */
  readonly open: (node: WorkspaceTreeNode) => void;
  /**
   * Runs after the changed folder has been refreshed in the tree.
   */
  readonly reload: () => void;
  /** A file or folder has another path: tabs of what lies there go with it. */
  readonly moved: (move: EntryMove) => void;
}

/**
 * Both are full paths of the entry, not only names. For a folder, tabs of files below it are
 * affected as well.
 */
export interface EntryMove {
  readonly from: string;
  readonly to: string;
}

/** Creates, renames, moves, copies and deletes entries of the explorer. */
@Injectable()
export class EntryActions {
  private readonly tasks = inject(TaskStore);
  private readonly tree = inject(ExplorerTree);
  private readonly clipboard = inject(ExplorerClipboardService);
  private readonly questions = inject(WorkspaceQuestions);
  private readonly toasts = inject(ToastService);
  /**
   * Does nothing until tell is called, so the actions need no check for missing callbacks.
   */
  private after: AfterChange = {
    open: () => undefined,
    reload: () => undefined,
    moved: () => undefined,
  };

  /** What was cut or copied in this workspace. */
  readonly pasteable = computed(() => {
    const entry = this.clipboard.entry();
    // An entry kept in another task gives null, as paste uses its path within the current task.
    return entry?.taskId === this.tree.taskId() ? entry : null;
  });

  /**
   * Replaces all three callbacks at once; only the last caller is told.
   */
  tell(after: AfterChange): void {
    this.after = after;
  }

  /** Shows a line for the name; without a parent, where the selection is. */
  startCreate(type: WorkspaceTreeNode['type'], parent?: string): void {
    const selected = this.tree.selected();
    // An empty string is the root and a valid parent, so only a missing parent falls back to the
    // selection. With "src/a.ts" selected the folder is "src".
    const folder = parent ?? (selected ? folderFor(selected) : '');
    this.tree.expand(folder);
    this.tree.creating.set({ type, parent: folder });
  }

  /** Slashes in the name make the folders in between. */
  async commitCreate(typed: string): Promise<void> {
    const creating = this.tree.creating();
    const name = typed.trim();
    // Closes the name line before anything is awaited. A second call during the writing then finds
    // null and creates nothing, and an empty name simply cancels.
    this.tree.creating.set(null);
    if (!creating || !name) return;
    const { type, parent } = creating;
    const path = joinPath(parent, name);
    await this.toasts.orTell(this.alerting('Create Failed'), async () => {
      if (type === 'file') {
        await this.tasks.writeFile(this.tree.taskId(), path, '', { isNew: true });
        this.after.open({ name: baseName(path), path, type });
      } else {
        await this.tasks.createDirectory(this.tree.taskId(), path);
        this.tree.expand(path);
      }
      this.tree.selectedPath.set(path);
      await this.refresh(parent);
    });
  }

  async rename(node: WorkspaceTreeNode): Promise<void> {
    const name = await this.questions.prompt({
      title: 'Rename',
      message: 'Enter a new name for the item:',
      answer: node.name,
      confirmText: 'Rename',
    });
    // A cancelled prompt, an empty answer and the old name all end here without touching the file.
    if (!name || name === node.name) return;
    const parent = parentOf(node.path);
    const path = joinPath(parent, name);
    await this.toasts.orTell(this.alerting('Rename Failed'), async () => {
      await this.tasks.renameFile(this.tree.taskId(), node.path, path);
      // Tabs learn the new path before the file is opened under it.
      this.after.moved({ from: node.path, to: path });
      if (node.type === 'file') this.after.open({ ...node, name: baseName(path), path });
      this.tree.selectedPath.set(path);
      await this.refresh(parent);
    });
  }

  async delete({ name, path }: WorkspaceTreeNode): Promise<void> {
    const isSure = await this.questions.confirm({
      title: 'Delete',
      message: `Are you sure you want to delete '${name}'? It goes to the trash.`,
      confirmText: 'Delete',
      danger: true,
    });
    if (!isSure) return;
    await this.toasts.orTell(this.alerting('Delete Failed'), async () => {
      const taskId = this.tree.taskId();
      try {
        await this.tasks.deleteFile(taskId, path, true);
      } catch (error) {
        // The trash was refused, so the user is asked again, with the reason. Declining returns
        // from the whole step: the entry stays, nothing is refreshed and no failure is shown. If
        // the second deletion fails too, its error reaches the "Delete Failed" alert.
        if (!(await this.isWantedForGood(name, failureText(error, '')))) return;
        await this.tasks.deleteFile(taskId, path);
      }
      // Only after a deletion that worked, so that a deleted entry can't be pasted while one that
      // is still there can.
      this.clipboard.forgetPath(this.tree.taskId(), path);
      await this.refresh(parentOf(path));
    });
  }

  private isWantedForGood(name: string, reason: string): Promise<boolean> {
    return this.questions.confirm({
      title: 'Delete for good?',
      message: `${reason}\n\nYou can delete '${name}' for good. This can't be undone.`.trim(),
      confirmText: 'Delete for good',
      danger: true,
      icon: 'warning',
    });
  }

  /**
   * Only notes the entry along with its task; a cut file stays where it is until paste moves it.
   */
  keep(mode: 'cut' | 'copy', { name, path, type }: WorkspaceTreeNode): void {
    this.clipboard.set({ mode, taskId: this.tree.taskId(), name, path, type });
  }

  /** Moves what was cut, and copies what was copied, to the node's folder. */
  async paste(node: WorkspaceTreeNode, activePath: string | null): Promise<void> {
    const entry = this.pasteable();
    if (!entry) return;
    const target = folderFor(node);
    const isMove = entry.mode === 'cut';
    await this.toasts.orTell(this.alerting(isMove ? 'Move Failed' : 'Paste Failed'), async () => {
      const taskId = this.tree.taskId();
      // The path is taken from the answer and not put together here, so the steps below use the
      // place that the store reports.
      const path = isMove
        ? (await this.tasks.moveEntry(taskId, entry.path, target)).newPath
        : (await this.tasks.copyEntry(taskId, entry.path, target)).path;
      if (isMove) {
        // A cut entry can be pasted once, since its old path is gone after the move. A copied one
        // stays and can be pasted again.
        this.clipboard.clear();
        this.after.moved({ from: entry.path, to: path });
        // The old folder has lost an entry and is refreshed too, without waiting for it; the
        // target folder is awaited below.
        void this.tree.refreshFolder(parentOf(entry.path));
        // Opens the moved entry only if it was the active file. Files inside a moved folder are
        // left to the moved callback.
        if (entry.path === activePath) this.after.open({ name: entry.name, path, type: 'file' });
      }
      this.tree.expand(target);
      this.tree.selectedPath.set(path);
      await this.refresh(target);
    });
  }

  async copyPath(path: string): Promise<void> {
    if (!(await copyToClipboard(path))) {
      this.toasts.error('Copy Failed', 'The path could not be put on the clipboard.');
    }
  }

  async reveal({ path }: WorkspaceTreeNode): Promise<void> {
    await this.toasts.orTell('Could Not Open Folder', async () => {
      // An empty path means the workspace itself, which is opened rather than shown inside its
      // parent.
      if (path) await this.tasks.openFileExternal(this.tree.taskId(), path, 'reveal');
      else await this.tasks.openWorkspace(this.tree.taskId());
    });
  }

  private alerting(title: string): FailureNotice {
    // Failures show as a dialog under the action's own title. Its answer is not awaited, so the
    // action ends while the dialog may still be open.
    return (error) => void this.questions.alert(title, failureText(error, 'Nothing was changed.'));
  }

  private async refresh(folder: string): Promise<void> {
    await this.tree.refreshFolder(folder);
    this.after.reload();
  }
}

/** A folder itself, and the folder of a file. */
function folderFor({ path, type }: WorkspaceTreeNode): string {
  return type === 'dir' ? path : parentOf(path);
}
