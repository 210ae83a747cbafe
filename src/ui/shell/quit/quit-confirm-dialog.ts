import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, inject, signal } from '@angular/core';

import type { QuitAnswer, QuitPromptRequest } from '#shared/quit-prompt';

import { IconComponent } from '../../kit/icon/icon';

@Component({
  selector: 'qx-quit-confirm-dialog',
  imports: [IconComponent],
  host: { class: 'qx-dialog qx-dialog-small' },
  template: `
    <div class="question">
      <span class="symbol"><qx-icon name="power" [size]="22" /></span>
      <div>
        <h2 id="qx-quit-title">{{ request.title }}</h2>
        <p>{{ request.message }}</p>
        @if (request.activity.length > 0) {
          <ul>
            @for (line of request.activity; track line) {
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
        {{ request.confirmText }}
      </button>
    </footer>
  `,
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
      background: var(--qx-danger-soft);
      color: var(--qx-danger);
    }

    h2 {
      font-size: var(--qx-type-title);
    }

    p {
      margin-top: var(--qx-space-1);
      color: var(--qx-text-muted);
      text-wrap: pretty;
    }

    ul {
      margin-top: var(--qx-space-3);
      padding-inline-start: 1.1rem;
      list-style: disc;
    }

    li::marker {
      color: var(--qx-text-faint);
    }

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
    this.dontAskAgain.set(target instanceof HTMLInputElement && target.checked);
  }

  protected quit(): void {
    this.dialog.close({ quit: true, dontAskAgain: this.dontAskAgain() });
  }

  protected cancel(): void {
    this.dialog.close({ quit: false, dontAskAgain: false });
  }
}
