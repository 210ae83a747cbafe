/*
 * Asks whether to restart now into the downloaded version or later. The store holds the version,
 * its notes and the status; the dialog adds only a flag that is set while an install call is
 * running. Both buttons and Escape respect that flag, and the dialog closes by itself as soon as
 * the store is no longer 'ready'.
 */
import { DialogRef } from '@angular/cdk/dialog';
import { Component, effect, inject, signal } from '@angular/core';

import { IconComponent } from '../../kit/icon/icon';
import { UpdateStore } from '../../services/update-store';

/** Offers to restart into a version that has been downloaded. */
@Component({
  selector: 'app-update-dialog',
  imports: [IconComponent],
  host: { class: 'qx-dialog qx-dialog-small' },
  template: `
    @let state = updates.state();
    <div class="qx-dialog-question">
      <span class="qx-symbol qx-tone-primary"><qx-icon name="rocket" [size]="24" /></span>
      <div>
        <h2>Update ready</h2>
        @if (state.status === 'ready') {
          <p>
            Orvane version <strong>{{ state.version }}</strong> has been downloaded and is ready to
            install.
          </p>
          <p>Restart Orvane now to apply the update, or install it later.</p>
          @if (state.notes.length > 0) {
            <h3>Release notes</h3>
            <ul>
              @for (note of state.notes; track $index) {
                <li>{{ note }}</li>
              }
            </ul>
          }
        }
      </div>
    </div>
    <footer class="qx-dialog-footer">
      <button
        type="button"
        class="qx-button qx-button-ghost"
        [attr.aria-disabled]="installing()"
        (click)="onDismiss()"
      >
        Restart later
      </button>
      <button
        type="button"
        class="qx-button qx-button-primary"
        [attr.aria-disabled]="installing()"
        [attr.aria-busy]="installing()"
        (click)="onInstall()"
      >
        {{ installing() ? 'Restarting…' : 'Restart now' }}
      </button>
    </footer>
  `,
  styles: `
    h3 {
      margin-top: var(--qx-space-4);
      font-size: var(--qx-type-control);
    }
  `,
})
export class UpdateDialogComponent {
  protected readonly updates = inject(UpdateStore);
  private readonly dialog = inject(DialogRef);
  protected readonly installing = signal(false);

  constructor() {
    effect(() => {
      // Covers changes made elsewhere: if the status goes from 'ready' to 'error', say, the
      // question no longer applies and the dialog closes without being dismissed in the store.
      if (this.updates.state().status !== 'ready') this.dialog.close();
    });
    this.dialog.keydownEvents.subscribe(({ key }) => {
      if (key === 'Escape') this.onDismiss();
    });
  }

  protected onDismiss(): void {
    // The buttons carry aria-disabled, which does not stop clicks, so the handler has to refuse
    // them. Escape comes through here as well.
    if (this.installing()) return;
    this.updates.dismissReadyDialog();
    this.dialog.close();
  }

  protected async onInstall(): Promise<void> {
    if (this.installing()) return;
    // Set before the await, so a second click during the call returns at the check above.
    this.installing.set(true);
    await this.updates.install();
    // Reached when the call ends and the app is still running; the buttons then work again.
    this.installing.set(false);
  }
}
