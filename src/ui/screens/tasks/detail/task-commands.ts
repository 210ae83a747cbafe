/*
 * Carries out what a user asks of one task: restart, export, edit, delete, and opening its folder
 * or files. Both exports invoke IPC channels directly, while restart, delete and opening go
 * through the task store. Failures take two ways: restart, exports and delete run inside a
 * callback given to the toast service with a failure title, whereas opening a folder or file
 * catches the error and puts its text in a signal. The class names no injector of its own, so a
 * component or route above its users has to provide it.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject, signal } from '@angular/core';
import { Router } from '@angular/router';

import { IPC } from '#shared/channels';
import type { Task, TaskRetryMode } from '#shared/records/task';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { TaskStore } from '../../../services/task-store';
import { ToastService } from '../../../services/toast';
import { StartOver } from '../dialogs/start-over';

export type DocumentTarget = 'pdf' | 'docx' | 'xlsx' | 'pptx';

/** What the page of a task can do with it, beside holding and ending its run. */
@Injectable()
export class TaskCommands {
  private readonly store = inject(TaskStore);
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirmations = inject(ConfirmService);
  private readonly startOver = inject(StartOver);
  private readonly router = inject(Router);
  private readonly dialog = inject(Dialog);

  readonly recoveryBusy = signal(false);
  /**
   * Shared by openFolder and openFile. Both clear it before they start, so the failure of an
   * earlier attempt doesn't stay beside a later one that works.
   */
  readonly folderError = signal('');

  /** Runs the task again, without a mode in the way that is sound for it. */
  async recover(task: Task, mode?: TaskRetryMode): Promise<void> {
    await this.toasts.once(this.recoveryBusy, 'Task Not Restarted', async () => {
      // A no returns before the store is called, so there is neither a retry nor a toast of
      // success.
      if (!(await this.startOver.isSure(task, mode))) return;
      await this.store.retry(task.id, mode);
      this.toasts.success('Task Restarted', 'Its steps appear here as they run.');
    });
  }

  async exportReport({ id }: Task): Promise<void> {
    await this.toasts.orTell('Report Not Exported', async () => {
      const file = await this.ipc.invoke(IPC.task.exportSnapshot, { id, format: 'markdown' });
      // The call can also end without a file; then nothing was written that a toast could name.
      if (file) this.toasts.success('Report Exported', file.path);
    });
  }

  /** Saves one of its texts as a document, where the user wants it. */
  async exportDocument(id: string, outputPath: string, target: DocumentTarget): Promise<void> {
    await this.toasts.orTell('Document Not Exported', async () => {
      const file = await this.ipc.invoke(IPC.task.exportOutput, { id, outputPath, target });
      if (file) this.toasts.success('Document Exported', file.path);
    });
  }

  async openFolder(id: string): Promise<void> {
    this.folderError.set('');
    try {
      await this.store.openWorkspace(id);
    } catch (error) {
      this.folderError.set(failureText(error, 'The folder could not be opened.'));
    }
  }

  async edit(task: Task): Promise<void> {
    // Loaded at the first edit, which keeps the dialog's code out of what the page needs to start.
    const { TaskEditDialogComponent } = await import('../dialogs/task-edit-dialog');
    this.dialog.open(TaskEditDialogComponent, {
      data: task,
      ariaLabel: 'Edit Task',
      autoFocus: 'input',
    });
  }

  /** With the system's program for such files. */
  async openFile(id: string, path: string): Promise<void> {
    this.folderError.set('');
    try {
      await this.store.openFileExternal(id, path);
    } catch (error) {
      this.folderError.set(failureText(error, 'The file could not be opened.'));
    }
  }

  async confirmDelete({ id, name }: Task): Promise<void> {
    const isSure = await this.confirmations.confirm({
      title: 'Delete task?',
      message: `"${name}" will be removed with its steps and history. A run that is still going ends first.`,
      confirmText: 'Delete',
      danger: true,
    });
    if (!isSure) return;
    await this.toasts.orTell('Task Not Deleted', async () => {
      // The order matters: if the removal rejects, the toast of success and the navigation are
      // skipped, and the user stays on the page of a task that still exists.
      await this.store.remove(id);
      this.toasts.success('Task Deleted', name);
      await this.router.navigate(['/tasks']);
    });
  }
}
