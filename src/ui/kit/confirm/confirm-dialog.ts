/*
 * Draws one question and closes its dialog with the answer: true from the confirm button, false
 * from the others. The texts, the icon and the colours come from the options that the opener
 * passes as dialog data. The confirm button is marked for the initial focus, so Enter confirms,
 * except while the key is still held from before.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, inject } from '@angular/core';

import { IconComponent } from '../icon/icon';
import type { IconName } from '../icon/icons';

/**
 * The service compares open questions by the JSON of these options. Functions don't appear there,
 * so two that differ only in `run` count as the same.
 */
export interface ConfirmOptions {
  /** The question in a few words. */
  readonly title: string;
  readonly message: string;
  /**
   * An empty text counts as none, and the button then says 'Confirm'.
   */
  readonly confirmText?: string;
  readonly cancelText?: string;
  /** Marks an action that destroys something. */
  readonly danger?: boolean;
  /**
   * Without one, a dangerous question shows 'trash' and any other 'alert'.
   */
  readonly icon?: IconName;
  /** A third way. It counts as a no, and runs once the question is gone. */
  readonly other?: { readonly text: string; readonly run: () => void };
}

@Component({
  selector: 'qx-confirm-dialog',
  imports: [IconComponent],
  host: { class: 'qx-dialog qx-dialog-small' },
  template: `
    <div class="qx-dialog-question">
      <span class="qx-symbol" [class]="options.danger ? 'qx-tone-danger' : 'qx-tone-primary'">
        <qx-icon [name]="options.icon ?? (options.danger ? 'trash' : 'alert')" [size]="22" />
      </span>
      <div>
        <h2>{{ options.title }}</h2>
        <p>{{ options.message }}</p>
      </div>
    </div>
    <footer class="qx-dialog-footer">
      <button type="button" class="qx-button qx-button-ghost" (click)="dialog.close(false)">
        {{ options.cancelText || 'Cancel' }}
      </button>
      @if (options.other; as other) {
        <button type="button" class="qx-button" (click)="dialog.close(false); other.run()">
          {{ other.text }}
        </button>
      }
      <button
        type="button"
        cdkFocusInitial
        class="qx-button"
        [class]="options.danger ? 'qx-button-danger' : 'qx-button-primary'"
        (keydown.enter)="ignoreHeldKey($event)"
        (click)="dialog.close(true)"
      >
        @if (options.danger) {
          <qx-icon [name]="options.icon ?? 'trash'" [size]="15" />
        }
        {{ options.confirmText || 'Confirm' }}
      </button>
    </footer>
  `,
})
export class ConfirmDialogComponent {
  protected readonly options = inject<ConfirmOptions>(DIALOG_DATA);
  protected readonly dialog = inject<DialogRef<boolean>>(DialogRef);

  /** The key that brought the question may still be down. It has not answered it. */
  protected ignoreHeldKey(event: Event): void {
    // Preventing the keydown stops the browser from turning it into a click on the button. A fresh
    // press has `repeat` false and goes through.
    if (event instanceof KeyboardEvent && event.repeat) event.preventDefault();
  }
}
