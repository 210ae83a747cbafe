/*
 * A button that copies its text input and then says so for a while. A click goes through copy,
 * which waits for the clipboard and either sets copied, on which icon, title and label depend, or
 * shows an error toast.
 */
import { Component, DestroyRef, inject, input, signal } from '@angular/core';

import { ToastService } from '../../services/toast';
import { IconComponent } from '../icon/icon';
import { copyToClipboard } from '../small/clipboard';

/**
 * In milliseconds, how long "Copied" stays.
 */
const CONFIRMATION = 2000;

/** Copies a text of the chat. */
@Component({
  selector: 'qx-copy-text',
  imports: [IconComponent],
  template: `<button
    type="button"
    class="qx-button qx-button-ghost qx-button-small"
    [title]="copied() ? 'Copied' : 'Copy to clipboard'"
    [attr.aria-label]="'Copy ' + what()"
    (click)="copy()"
  >
    <qx-icon [name]="copied() ? 'check' : 'copy'" [size]="13" />
    {{ copied() ? 'Copied' : 'Copy' }}
  </button>`,
})
export class CopyTextComponent {
  private readonly toasts = inject(ToastService);

  readonly text = input.required<string>();
  /** "answer", for whoever does not see what stands beside the button. */
  readonly what = input.required<string>();

  protected readonly copied = signal(false);
  private revert: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    // The button may go while the confirmation shows. Clearing an undefined timer does nothing, so
    // this also holds when nothing was copied.
    inject(DestroyRef).onDestroy(() => clearTimeout(this.revert));
  }

  protected async copy(): Promise<void> {
    // While "Copied" shows, further clicks do nothing and do not prolong it.
    if (this.copied()) return;
    // A false result means that nothing was copied, so the label must stay as it is.
    if (!(await copyToClipboard(this.text()))) {
      this.toasts.error('Copy Failed', 'Could not access the clipboard.');
      return;
    }
    this.copied.set(true);
    this.revert = setTimeout(() => this.copied.set(false), CONFIRMATION);
  }
}
