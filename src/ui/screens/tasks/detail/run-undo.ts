/*
 * Finds the snapshot commit in the step logs of the latest run and offers to restore the files to
 * it, or to go back again after that. Both buttons ask first and then share one restore, which
 * differs only in the commit it is given. Its result updates the undone signal, and that decides
 * which button shows.
 */
import { Component, computed, inject, input, linkedSignal, signal } from '@angular/core';

import { stepsOfRun } from '../../../kit/activity/latest-attempt';
import { ConfirmService } from '../../../kit/confirm/confirm';
import { IconComponent } from '../../../kit/icon/icon';
import { TaskStore } from '../../../services/task-store';
import { ToastService } from '../../../services/toast';
import { UndoQuestion } from '../../../services/undo-question';
import { BRING_BACK, keepUndone, readUndone } from '../../../services/undone-changes';

/** A step writes it into its log before its agent begins. */
const SNAPSHOT = /Workspace snapshot created at ([0-9a-f]+)/;

/** Takes back what the agents of a run did to the files, and brings it back again. */
@Component({
  selector: 'qx-run-undo',
  imports: [IconComponent],
  template: `
    @if (undone(); as commit) {
      <button
        type="button"
        class="qx-button qx-button-small"
        title="Set all files back to how they were before you undid the changes"
        [attr.aria-disabled]="busy()"
        (click)="bringBack(commit)"
      >
        <qx-icon name="retry" [size]="14" />Bring changes back
      </button>
    } @else if (snapshot(); as commit) {
      <button
        type="button"
        class="qx-button qx-button-small"
        title="Set all files back to how they were before the first agent began"
        [attr.aria-disabled]="busy()"
        (click)="undo(commit)"
      >
        <qx-icon name="undo" [size]="14" />Undo changes…
      </button>
    }
  `,
})
export class RunUndoComponent {
  readonly taskId = input.required<string>();

  private readonly store = inject(TaskStore);
  private readonly toasts = inject(ToastService);
  private readonly question = inject(UndoQuestion);
  private readonly confirmations = inject(ConfirmService);

  protected readonly busy = signal(false);
  /** From before the first agent of the latest run. */
  protected readonly snapshot = computed(() => {
    // Yields one entry per step, undefined where the log is missing or names no snapshot. The
    // pattern has no global flag, so exec keeps no position between logs.
    const found = stepsOfRun(this.store.selectedSteps()).map(
      ({ logs }) => SNAPSHOT.exec(logs ?? '')?.[1],
    );
    // The first hit in step order wins: from undefined, 3fa9c1 and 77b0e2 it takes 3fa9c1. A later
    // snapshot would already hold the work of earlier agents.
    return found.find((commit) => commit !== undefined);
  });
  /** What was there when the run was undone. Another run has another way back. */
  protected readonly undone = linkedSignal<string | undefined, string | undefined>({
    source: this.snapshot,
    // Runs again when the snapshot changes, which replaces whatever restore had set. In between,
    // the set value stands.
    computation: (snapshot) => readUndone(this.taskId()).get(snapshot ?? ''),
  });

  protected async undo(commit: string): Promise<void> {
    const title = 'Undo everything since this run began?';
    // The question gets the commit too, as it concerns this one way back. Any answer but yes
    // leaves files and signals untouched.
    if (await this.question.isSure(this.taskId(), commit, title)) await this.restore(commit);
  }

  protected async bringBack(commit: string): Promise<void> {
    if (await this.confirmations.confirm(BRING_BACK)) await this.restore(commit);
  }

  private async restore(commit: string): Promise<void> {
    // Receives the busy signal that the buttons show as disabled, and the title 'Nothing Undone'.
    await this.toasts.once(this.busy, 'Nothing Undone', async () => {
      const id = this.taskId();
      const { success, error, before, left = [] } = await this.store.gitRestore(id, commit);
      // Throwing leaves the callback before the undone signal changes, so the button on offer
      // stays the same and no success is announced.
      if (!success) throw new Error(error);
      // What keepUndone returns is read under the current snapshot, as the computation above does.
      // An entry there switches the template to 'Bring changes back', none switches it to 'Undo
      // changes…'.
      this.undone.set(keepUndone(id, commit, before).get(this.snapshot() ?? ''));
      // Files that were left do not make it a failure: the restore stands, and the warning lists
      // them one to a line.
      if (left.length > 0) this.toasts.warning('Some Files Stayed as They Were', left.join('\n'));
      else this.toasts.success('Files Restored');
    });
  }
}
