/*
 * Asks how a paused build of a spec should go on: with the files as they stand, or with those of
 * the checkpoint. The parent hands in the spec and, once known, the direction, from which the
 * explanation, the lists of paths and the offer to restore are all derived. Keeping is merely
 * reported to the parent. Restoring is done here, after a confirmation, and reported once it has
 * succeeded; it does not resume the build.
 */
import { Component, computed, inject, input, output, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { CheckpointDirection } from '#shared/projects/checkpoint-direction';
import type { ProjectSpec } from '#shared/records/project';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { IconComponent } from '../../../../kit/icon/icon';
import { IpcClient } from '../../../../services/ipc-client';
import { ToastService } from '../../../../services/toast';

/**
 * Keyed by the type of the cause, so a newly added cause does not compile until it has its text
 * here.
 */
const CAUSES: Readonly<Record<CheckpointDirection['cause'], string>> = {
  workspace_conflict:
    'Files that the agent was working on have changed since it stopped. Keep them as they are, or bring back what it had written.',
  agent_changed:
    'The files of this spec are as the agent left them. Keep them, and it goes on with them.',
  corrupt:
    'What was saved of this spec cannot be read. The files are untouched, and a new build starts from them.',
};

/** Which files a paused build goes on with. */
@Component({
  selector: 'qx-build-decision',
  imports: [IconComponent],
  template: `
    <h3><qx-icon name="help-circle" [size]="14" />Your decision is needed</h3>
    <p>{{ explanation() }}</p>
    @for (list of lists(); track list.label) {
      <p class="label">{{ list.label }}</p>
      <ul>
        @for (entry of list.entries; track entry) {
          <li>{{ entry }}</li>
        }
      </ul>
    }
    <div class="actions">
      <button
        type="button"
        class="qx-button qx-button-small qx-button-primary"
        [disabled]="busy()"
        (click)="keep.emit()"
      >
        Keep these files and resume
      </button>
      @if (restorable() > 0) {
        <button
          type="button"
          class="qx-button qx-button-small"
          [disabled]="restoring()"
          (click)="restore()"
        >
          {{ restoring() ? 'Restoring…' : "Restore the checkpoint's files" }}
        </button>
      }
    </div>
  `,
  styleUrl: './build-notice.css',
})
export class BuildDecisionComponent {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirmService = inject(ConfirmService);

  readonly spec = input.required<ProjectSpec>();
  /** Null while it loads, and where nothing more is known. */
  readonly direction = input<CheckpointDirection | null>(null);
  /**
   * Locks the button that keeps the files. The one that restores follows restoring instead, so the
   * two do not lock each other.
   */
  readonly busy = input(false);
  readonly keep = output();
  readonly restored = output();

  protected readonly restoring = signal(false);
  /**
   * Counts as 0 while the direction is null, which hides the restore button until there is
   * something to restore.
   */
  protected readonly restorable = computed(() => this.direction()?.restorablePaths.length ?? 0);
  /**
   * Without a direction the error message of the spec stands in, so the notice can still say why
   * the build stopped.
   */
  protected readonly explanation = computed(() => {
    const direction = this.direction();
    return direction ? CAUSES[direction.cause] : this.spec().errorMessage;
  });
  /**
   * Leaves out empty groups, so no label stands above nothing. With two missing paths and one
   * conflicting path, just 'Missing' and 'Changed since the checkpoint' are shown.
   */
  protected readonly lists = computed(() => {
    const direction = this.direction();
    if (!direction) return [];
    return [
      { label: 'Missing', entries: direction.missingPaths },
      { label: 'Changed since the checkpoint', entries: direction.conflictingPaths },
      { label: 'Different about the agent', entries: direction.changedIdentity },
      { label: 'Your other changes, which stay', entries: direction.safeUserPaths },
      { label: 'Cannot be restored', entries: direction.unrestorablePaths },
    ].filter(({ entries }) => entries.length > 0);
  });

  protected async restore(): Promise<void> {
    // The count serves the guard and the text of the question. The request carries the spec id
    // alone, so which files are restored is settled by the receiver, not here.
    const count = this.restorable();
    if (count === 0 || this.restoring()) return;
    const isSure = await this.confirmService.confirm({
      title: 'Restore the checkpoint’s files?',
      message: `${count} file(s) will be overwritten with the version Orvane saved at the checkpoint. Their current contents are kept, so this can be undone. Other files are not touched.`,
      confirmText: 'Restore files',
      danger: true,
      icon: 'undo',
    });
    // Asked again because time has passed in the dialog, and another restore may have begun
    // meanwhile.
    if (!isSure || this.restoring()) return;
    // The signal is handed over to be held while the work runs, which gives the button its
    // 'Restoring…' and locks it. Nothing else in this class sets it.
    await this.toasts.once(this.restoring, 'Checkpoint not restored', async () => {
      const { restored, unavailable } = await this.ipc.invoke(IPC.project.specCheckpointRestore, {
        specId: this.spec().id,
      });
      // A partial result still counts as a success. With 2 restored and 1 unavailable the toast
      // reads 'Restored 2 file(s)' and adds that 1 could not be restored.
      this.toasts.success(
        `Restored ${restored.length} file(s)`,
        unavailable.length > 0
          ? `${unavailable.length} could not be restored; their contents were never captured.`
          : 'The workspace matches the checkpoint again. Resume to continue.',
      );
      // Comes after the awaited call, so a failed restore throws past it and the parent hears
      // nothing.
      this.restored.emit();
    });
  }
}
