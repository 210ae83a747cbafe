/*
 * Holds the user at a required update and leads through it with a single button. The store's
 * status drives the title, the icon, the label and what a click does: install when the update is
 * ready, download otherwise. There is no button to dismiss it; the dialog closes when the store
 * says that the requirement is no longer to be shown.
 */
import { DialogRef } from '@angular/cdk/dialog';
import { Component, computed, effect, inject } from '@angular/core';

import type { UpdateState } from '#shared/records/update-state';

import { IconComponent } from '../../kit/icon/icon';
import { describeUpdateState } from '../../services/update-description';
import { UpdateStore } from '../../services/update-store';

/**
 * Typed as a Record over the statuses, so a new status does not compile until it has a label here.
 */
const actionLabels: Record<UpdateState['status'], string> = {
  idle: 'Check again',
  checking: 'Checking…',
  available: 'Download update',
  blocked: 'Download update',
  downloading: 'Downloading…',
  manual: 'Open download again',
  ready: 'Restart to install',
  installing: 'Installing…',
  error: 'Try again',
};

/** Fills the window when the running version may no longer be used, until the update is in. */
@Component({
  selector: 'app-update-required',
  imports: [IconComponent],
  template: `
    @let state = updates.state();
    <section>
      <span class="qx-symbol qx-tone-primary">
        <qx-icon [name]="state.status === 'error' ? 'alert' : 'shield'" [size]="48" />
      </span>
      <p class="overline">Desktop security update</p>
      <h1>{{ title() }}</h1>
      <p>
        This Orvane version is no longer supported. The required update must finish before
        workflows, providers, apps, and scheduled tasks can continue safely.
      </p>
      <dl>
        <div>
          <dt>Required version</dt>
          <dd>v{{ updates.requiredVersion() }}</dd>
        </div>
        <div>
          <dt>Current stage</dt>
          <dd>{{ state.status }}</dd>
        </div>
      </dl>
      @if (state.status === 'downloading') {
        <progress max="100" aria-label="Download" [value]="state.progress"></progress>
      }
      @if (errorMessage()) {
        <div class="qx-field-error" role="alert">
          <qx-icon name="alert" [size]="16" />
          {{ errorMessage() }}
        </div>
      }
      @if (updates.requiredNotes().length > 0) {
        <div class="notes">
          <h2>Why this update is required</h2>
          <ul>
            @for (note of updates.requiredNotes(); track $index) {
              <li>{{ note }}</li>
            }
          </ul>
        </div>
      }
      <button
        type="button"
        class="qx-button qx-button-primary qx-button-large"
        [attr.aria-disabled]="working()"
        [attr.aria-busy]="working()"
        (click)="onUpdate()"
      >
        <qx-icon [name]="state.status === 'ready' ? 'power' : 'download'" [size]="18" />
        {{ actionLabel() }}
      </button>
      <small>Your work remains stored locally while the update completes.</small>
    </section>
  `,
  styleUrl: './update-required.css',
})
export class UpdateRequiredComponent {
  protected readonly updates = inject(UpdateStore);

  protected readonly title = computed(() => describeUpdateState(this.updates.state()).title);
  protected readonly actionLabel = computed(() => actionLabels[this.updates.state().status]);
  /**
   * The statuses in which something is already under way. The button then shows as busy, and
   * onUpdate ignores clicks.
   */
  protected readonly working = computed(() =>
    ['checking', 'downloading', 'installing'].includes(this.updates.state().status),
  );
  /**
   * A failed operation is reported first, whatever the status; the message of the state counts
   * only when its status is 'error'. With neither, the result is falsy and the template leaves the
   * alert out.
   */
  protected readonly errorMessage = computed(() => {
    const state = this.updates.state();
    return this.updates.operationError() || (state.status === 'error' ? state.message : '');
  });

  constructor() {
    // Needed only by the effect, so it stays a local; inject works here because a constructor runs
    // in an injection context.
    const dialog = inject(DialogRef);
    // Runs once at the start too, so a dialog opened after the requirement has gone closes at
    // once.
    effect(() => {
      if (!this.updates.requiredVisible()) dialog.close();
    });
  }

  protected onUpdate(): void {
    // The button has aria-disabled, not disabled, and so still receives clicks and keeps the
    // focus.
    if (this.working()) return;
    // Every status but 'ready' that gets past the check leads to download(): "Try again" after an
    // error starts there, while "Restart to install" calls install().
    const isReady = this.updates.state().status === 'ready';
    void (isReady ? this.updates.install() : this.updates.download());
  }
}
