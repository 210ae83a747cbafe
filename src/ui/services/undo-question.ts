/*
 * Builds the question that comes before an undo and answers whether the user agreed. It changes no
 * files itself; that is left to the caller.
 */
import { Service, inject } from '@angular/core';

import { IPC } from '#shared/channels';
import { counted } from '#shared/text/counted';

import { ConfirmService } from '../kit/confirm/confirm';
import { IpcClient } from './ipc-client';

/** Asks before all files of a task go back to a snapshot, and says what that takes along. */
@Service()
export class UndoQuestion {
  private readonly ipc = inject(IpcClient);
  private readonly confirmations = inject(ConfirmService);

  async isSure(taskId: string, commit: string, title: string): Promise<boolean> {
    // When the commits can't be counted, the question is still asked, just without the sentence
    // about them.
    const commits = await this.ipc
      .invoke(IPC.git.commitsSince, { id: taskId, commit })
      .catch(() => 0);
    // Is `false` when there are no commits, and `filter(Boolean)` then drops it before the
    // sentences are joined.
    const pulled =
      commits > 0 &&
      `What ${counted(commits, 'commit')} changed since then, pulled ones too, is taken back in the files as well.`;
    return this.confirmations.confirm({
      title,
      message: [
        'All files go back to how they were before the agent began, and new ones are removed. That takes your own later edits along.',
        pulled,
        'You can bring everything back afterwards. Commits, and files that git ignores, stay as they are.',
      ]
        .filter(Boolean)
        .join(' '),
      confirmText: 'Undo everything',
      icon: 'undo',
    });
  }
}
