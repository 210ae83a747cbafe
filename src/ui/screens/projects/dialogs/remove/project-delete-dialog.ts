/*
 * Asks whether one or several projects are to be deleted and hands the answer to whoever opened
 * the dialog; it deletes nothing itself. The names and an optional folder come in through
 * DIALOG_DATA and set the wording. The checkbox keeps its state in a signal, which is read once,
 * on confirming.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, inject, signal } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { detectPlatform } from '../../../../kit/keyboard/platform';
import type { ProjectDeleteDialogData } from '../project-dialogs';

/** Asks before projects are deleted, and whether their folders go as well. */
@Component({
  selector: 'qx-project-delete-dialog',
  imports: [IconComponent],
  host: {
    class: 'qx-dialog qx-dialog-small',
    role: 'alertdialog',
    'aria-labelledby': 'project-delete-title',
    'aria-describedby': 'project-delete-text',
  },
  template: `
    <div class="qx-dialog-question">
      <span class="qx-symbol qx-tone-danger"><qx-icon name="trash" [size]="22" /></span>
      <div>
        <h2 id="project-delete-title">{{ title }}</h2>
        <p id="project-delete-text">
          Orvane removes the project's specs status, build history and checkpoints. The project
          folder{{ isSingle ? ' is' : 's are' }} kept unless you choose otherwise.
        </p>
        @if (data.folder) {
          <code class="qx-mono">{{ data.folder }}</code>
        }
        <label class="qx-choice">
          <input
            #trash
            type="checkbox"
            [checked]="trashFolder()"
            (change)="trashFolder.set(trash.checked)"
          />
          Also move the project folder{{ isSingle ? '' : 's' }} to the {{ trashName }}
        </label>
      </div>
    </div>
    <footer class="qx-dialog-footer">
      <button type="button" class="qx-button qx-button-ghost" (click)="cancel()">Cancel</button>
      <button
        type="button"
        cdkFocusInitial
        class="qx-button qx-button-danger"
        (keydown.enter)="ignoreHeldKey($event)"
        (click)="confirm()"
      >
        <qx-icon name="trash" [size]="15" />Delete
      </button>
    </footer>
  `,
  styles: `
    /* The text is written over several lines. */
    .qx-dialog-question p {
      white-space: normal;
    }

    code {
      display: block;
      margin-top: var(--qx-space-3);
      padding: var(--qx-space-2) var(--qx-space-3);
      border-radius: var(--qx-radius);
      background: var(--qx-surface-2);
      overflow-wrap: anywhere;
    }

    .qx-choice {
      margin-top: var(--qx-space-4);
    }
  `,
})
export class ProjectDeleteDialogComponent {
  protected readonly data = inject<ProjectDeleteDialogData>(DIALOG_DATA);
  /**
   * The type of the result: an object means "delete", and undefined means that the question was
   * dropped.
   */
  private readonly dialog = inject<DialogRef<{ trashFolder: boolean }>>(DialogRef);

  /**
   * Off at first, so folders go only when the user ticks the box.
   */
  protected readonly trashFolder = signal(false);
  protected readonly trashName = detectPlatform() === 'windows' ? 'Recycle Bin' : 'Trash';
  /**
   * Field initializers run from top to bottom, so this has to stay below data and above title,
   * which reads it.
   */
  protected readonly isSingle = this.data.names.length === 1;
  /**
   * One name is quoted in the title; three names give “Delete 3 projects?”.
   */
  protected readonly title = this.isSingle
    ? `Delete “${this.data.names[0]}”?`
    : `Delete ${this.data.names.length} projects?`;

  /**
   * Sends an object even when the box is not ticked. { trashFolder: false } still means that the
   * projects are to be deleted.
   */
  protected confirm(): void {
    this.dialog.close({ trashFolder: this.trashFolder() });
  }

  /**
   * Closes without a result, which is how the caller can tell it from a confirmed deletion that
   * keeps the folders.
   */
  protected cancel(): void {
    this.dialog.close();
  }

  /** The key that brought the question may still be down. It has not answered it. */
  protected ignoreHeldKey(event: Event): void {
    // The Delete button has the first focus, and a button turns Enter into a click. Preventing the
    // default of repeated keydown events stops that click; a fresh press has repeat false and
    // confirms.
    if (event instanceof KeyboardEvent && event.repeat) event.preventDefault();
  }
}
