/*
 * Shows a small dialog that is either a question with a text field or a plain message, depending
 * on the `type` of the `Popup` it is opened with. The result goes through the `DialogRef`: the
 * text on confirming, `undefined` on Cancel. The text is neither trimmed nor checked here, so that
 * is up to the caller.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, inject } from '@angular/core';

/**
 * `placeholder` and `isLong` matter only for a prompt, as an alert has no field.
 */
export interface Popup {
  readonly title: string;
  readonly message: string;
  readonly type: 'prompt' | 'alert';
  readonly placeholder?: string;
  /** What stands in the field already. */
  readonly answer?: string;
  /** The field takes several lines; Mod+Enter confirms. */
  readonly isLong?: boolean;
  /**
   * An empty text also falls back to "Confirm".
   */
  readonly confirmText?: string;
}

/** Asks for a text, or tells what went wrong. */
@Component({
  selector: 'qx-ide-dialog',
  host: { class: 'qx-dialog qx-dialog-small' },
  template: `
    <div class="qx-dialog-question">
      <div>
        <h2>{{ popup.title }}</h2>
        <p>{{ popup.message }}</p>
        @if (popup.type === 'prompt') {
          <textarea
            #field
            class="qx-input"
            cdkFocusInitial
            spellcheck="false"
            [class.short]="!popup.isLong"
            [rows]="popup.isLong ? 5 : 1"
            [attr.aria-label]="popup.message"
            [placeholder]="popup.placeholder ?? ''"
            [value]="text"
            (input)="text = field.value"
            (focus)="selectName(field)"
            (keydown.enter)="onEnter($event)"
            (keydown.control.enter)="confirm()"
            (keydown.meta.enter)="confirm()"
          ></textarea>
        }
      </div>
    </div>
    <footer class="qx-dialog-footer">
      @if (popup.type === 'prompt') {
        <button type="button" class="qx-button qx-button-ghost" (click)="dialog.close()">
          Cancel
        </button>
      }
      <button
        type="button"
        class="qx-button qx-button-primary"
        [attr.cdkFocusInitial]="popup.type === 'alert' ? '' : null"
        (click)="confirm()"
      >
        {{ popup.confirmText || 'Confirm' }}
      </button>
    </footer>
  `,
  styles: `
    textarea {
      margin-top: var(--qx-space-3);
    }

    .short {
      min-height: 0;
      overflow: hidden;
      resize: none;
      white-space: nowrap;
    }
  `,
})
export class IdeDialogComponent {
  protected readonly popup = inject<Popup>(DIALOG_DATA);
  protected readonly dialog = inject<DialogRef<string>>(DialogRef);
  /**
   * Follows the field on every input. An alert closes with this first value.
   */
  protected text = this.popup.answer ?? '';

  protected confirm(): void {
    // An emptied field gives '', which a caller can tell from the `undefined` of Cancel.
    this.dialog.close(this.text);
  }

  /**
   * Plain Enter only: Angular doesn't match `keydown.enter` while Ctrl or Meta is held, so those
   * confirm once, through their own handlers. In a short field the default is prevented, or a line
   * break would get into the name.
   */
  protected onEnter(event: Event): void {
    if (this.popup.isLong) return;
    event.preventDefault();
    this.confirm();
  }

  /** Of a file's name, what stands before the extension: that is what people change. */
  protected selectName(field: HTMLTextAreaElement): void {
    // For `notes.txt` this is 5, and `notes` gets selected. `.gitignore` gives 0 and `README`
    // gives -1, so both are selected whole, as is a long text.
    const end = this.popup.isLong ? -1 : field.value.lastIndexOf('.');
    field.setSelectionRange(0, end > 0 ? end : field.value.length);
  }
}
