/*
 * Puts a request to quit before the user and closes with a QuitAnswer. The texts and the list of
 * running activity come from the injected request, while the checkbox state lives in a signal that
 * is read only when the user confirms. The component sends nothing itself: whoever opened the
 * dialog receives the answer through its DialogRef.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, inject, signal } from '@angular/core';

import type { QuitAnswer, QuitPromptRequest } from '#shared/quit-prompt';

import { IconComponent } from '../../kit/icon/icon';

@Component({
  selector: 'qx-quit-confirm-dialog',
  imports: [IconComponent],
  host: { class: 'qx-dialog qx-dialog-small' },
  template: `
    <div class="qx-dialog-question">
      <span class="qx-symbol qx-tone-danger"><qx-icon name="power" [size]="22" /></span>
      <div>
        <h2 id="qx-quit-title">{{ request.title }}</h2>
        <p>{{ request.message }}</p>
        @if (request.activity.length > 0) {
          <ul>
            @for (line of request.activity; track $index) {
              <li>{{ line }}</li>
            }
          </ul>
        }
        <label class="qx-choice">
          <input type="checkbox" [checked]="dontAskAgain()" (change)="toggleDontAsk($event)" />
          Don't ask again
        </label>
      </div>
    </div>
    <footer class="qx-dialog-footer">
      <button type="button" class="qx-button qx-button-ghost" (click)="cancel()">
        {{ request.cancelText }}
      </button>
      <button type="button" class="qx-button qx-button-danger" cdkFocusInitial (click)="quit()">
        <qx-icon name="power" [size]="15" />
        {{ request.confirmText }}
      </button>
    </footer>
  `,
  styles: `
    label {
      margin-top: var(--qx-space-4);
      color: var(--qx-text-muted);
    }
  `,
})
export class QuitConfirmDialogComponent {
  protected readonly request = inject<QuitPromptRequest>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<QuitAnswer>>(DialogRef);
  protected readonly dontAskAgain = signal(false);

  protected toggleDontAsk({ target }: Event): void {
    // The check narrows the event target to an input; any other target counts as not ticked.
    this.dontAskAgain.set(target instanceof HTMLInputElement && target.checked);
  }

  protected quit(): void {
    this.dialog.close({ quit: true, dontAskAgain: this.dontAskAgain() });
  }

  protected cancel(): void {
    // A tick is dropped on purpose here: ticking and then cancelling yields false for both, so a
    // refusal is never remembered as a standing choice.
    this.dialog.close({ quit: false, dontAskAgain: false });
  }
}
