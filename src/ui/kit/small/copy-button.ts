import { Component, DestroyRef, inject, input, signal } from '@angular/core';

import { IconButtonComponent } from '../icon/icon-button';
import { copyToClipboard } from './clipboard';

/** How long the button shows that it has copied, in milliseconds. */
const CONFIRMATION = 1600;

/** Copies a text, and says so once it is on the clipboard. */
@Component({
  selector: 'qx-copy-button',
  imports: [IconButtonComponent],
  host: { '[attr.title]': 'null' },
  template: `<button
    [qxIconButton]="copied() ? 'check' : 'copy'"
    [label]="copied() ? 'Copied!' : title()"
    small
    [size]="size()"
    [class.copied]="copied()"
    (click)="copy()"
  ></button>`,
  styles: `
    :host {
      display: inline-flex;
    }

    .copied {
      color: var(--qx-success);
      animation: qx-pop 0.35s var(--qx-ease);
    }

    @keyframes qx-pop {
      from {
        transform: scale(0.3);
      }
      60% {
        transform: scale(1.25);
      }
    }
  `,
})
export class CopyButtonComponent {
  readonly text = input('');
  /** The same with its look, for programs that show one. */
  readonly html = input<string>();
  readonly title = input('Copy');
  readonly size = input(14);

  protected readonly copied = signal(false);
  private revert: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.revert));
  }

  protected async copy(): Promise<void> {
    if (!(await copyToClipboard(this.text(), this.html()))) return;
    this.copied.set(true);
    clearTimeout(this.revert);
    this.revert = setTimeout(() => this.copied.set(false), CONFIRMATION);
  }
}
