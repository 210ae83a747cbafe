/*
 * Decides whether a new run may go ahead, and asks the user first when it would cost something. It
 * gets the changed files and commits at risk over IPC and picks one of three ways: no question, a
 * question about repeated effects, or a warning about deleted work. The warning also offers to
 * continue in the same workspace, which leads to the continue dialog.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Service, inject } from '@angular/core';

import { IPC } from '#shared/channels';
import type { Task, TaskRetryMode } from '#shared/records/task';
import { counted } from '#shared/text/counted';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';

/** Asks before a new run of a task repeats what is done, or deletes what was done in its workspace. */
@Service()
export class StartOver {
  private readonly ipc = inject(IpcClient);
  private readonly confirmations = inject(ConfirmService);
  private readonly dialog = inject(Dialog);
  private readonly toasts = inject(ToastService);

  async isSure(
    { id, status }: Pick<Task, 'id'> & Partial<Pick<Task, 'status'>>,
    mode?: TaskRetryMode,
  ): Promise<boolean> {
    const { files, commits } = await this.ipc.invoke(IPC.task.workAtRisk, { id, mode });
    // A caller that gives no status gets no warning about repeated steps, only the one about work
    // at risk.
    const repeats =
      status === 'COMPLETED'
        ? 'This task has finished. Its steps repeat what they did outside of Orvane, such as messages, requests and changes to data.'
        : '';
    if (files + commits === 0) {
      if (!repeats) return true;
      return this.confirmations.confirm({
        title: 'Run the whole task again?',
        message: repeats,
        confirmText: 'Run again',
      });
    }
    // A count of zero stays 0 here and is filtered out of the message: 2 files and 1 commit read
    // "2 changed files and 1 commit", 0 and 1 just "1 commit".
    const work = [files && counted(files, 'changed file'), commits && counted(commits, 'commit')];
    return this.confirmations.confirm({
      title: 'Start over without the work in this workspace?',
      message: `${repeats && `${repeats} `}The new run clones the repository again. That deletes ${work.filter(Boolean).join(' and ')} that exist only here.`,
      confirmText: 'Delete and start over',
      danger: true,
      other: { text: 'Continue in workspace', run: () => void this.continueInstead(id) },
    });
  }

  private async continueInstead(id: string): Promise<void> {
    await this.toasts.orTell('Task Not Continued', async () => {
      // Only the id is at hand, and the dialog fills its form from a whole task, so the record is
      // fetched anew.
      const task = await this.ipc.invoke(IPC.task.get, { id });
      if (!task) throw new Error('It was deleted meanwhile.');
      await this.continue(task);
    });
  }

  async continue(data: Task): Promise<void> {
    // Imported on demand, so the dialog's code loads when it is first opened.
    const { TaskContinueDialogComponent } = await import('./task-continue-dialog');
    this.dialog.open(TaskContinueDialogComponent, {
      data,
      ariaLabel: 'Continue task',
      autoFocus: 'textarea',
    });
  }
}
