import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, inject } from '@angular/core';

import { IconComponent } from '../icon/icon';
import type { IconName } from '../icon/icons';

export interface ConfirmOptions {
  /** The question in a few words. */
  readonly title: string;
  readonly message: string;
  readonly confirmText?: string;
  readonly cancelText?: string;
  /** Marks an action that destroys something. */
  readonly danger?: boolean;
  readonly icon?: IconName;
}

@Component({
  selector: 'qx-confirm-dialog',
  imports: [IconComponent],
  template: `
    <div class="question">
      <span class="symbol" [class.danger]="options.danger">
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
      <button
        type="button"
        cdkFocusInitial
        class="qx-button"
        [class]="options.danger ? 'qx-button-danger' : 'qx-button-primary'"
        (click)="dialog.close(true)"
      >
        {{ options.confirmText || 'Confirm' }}
      </button>
    </footer>
  `,
  host: { class: 'qx-dialog qx-dialog-small' },
  styles: `
    .question {
      display: flex;
      gap: var(--qx-space-4);
      padding: var(--qx-space-5);
      overflow: auto;
    }

    .question > div {
      min-width: 0;
      padding-top: 0.125rem;
    }

    .symbol {
      display: grid;
      flex: none;
      width: 2.75rem;
      height: 2.75rem;
      place-items: center;
      border-radius: var(--qx-radius-large);
      background: var(--qx-primary-soft);
      color: var(--qx-accent);
    }

    .symbol.danger {
      background: var(--qx-danger-soft);
      color: var(--qx-danger);
    }

    h2 {
      font-size: var(--qx-type-title);
    }

    p {
      margin-top: var(--qx-space-1);
      color: var(--qx-text-muted);
      overflow-wrap: anywhere;
      white-space: pre-line;
    }
  `,
})
export class ConfirmDialogComponent {
  protected readonly options = inject<ConfirmOptions>(DIALOG_DATA);
  protected readonly dialog = inject<DialogRef<boolean>>(DialogRef);
}
