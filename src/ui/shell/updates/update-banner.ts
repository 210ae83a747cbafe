/*
 * Shows the update notice as the store's state asks for it. The store decides whether the banner
 * is visible, and its status picks the controls: a progress bar alone while downloading, otherwise
 * an update button and a cross, with "Later" added when the status is 'available'. The component
 * keeps no state of its own; its buttons call the store, whose changes come back through the
 * signals.
 */
import { Component, computed, inject } from '@angular/core';

import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import { describeUpdateState } from '../../services/update-description';
import { UpdateStore } from '../../services/update-store';

/** Tells of a new version in a corner of the page, until the user has dealt with it. */
@Component({
  selector: 'app-update-banner',
  imports: [IconButtonComponent, IconComponent],
  template: `
    @if (updates.bannerVisible()) {
      @let state = updates.state();
      <section class="qx-banner qx-tone-primary" aria-label="Update">
        <qx-icon name="download" [size]="18" />
        <p role="status">
          <strong>{{ text().title }}</strong>
          {{ text().detail }}
        </p>
        @if (state.status === 'downloading') {
          <progress max="100" aria-label="Download" [value]="state.progress"></progress>
        } @else {
          <button type="button" class="qx-button qx-button-small" (click)="onUpdate()">
            {{ state.status === 'manual' ? 'Open download again' : 'Update' }}
          </button>
          @if (state.status === 'available') {
            <button
              type="button"
              class="qx-button qx-button-small qx-button-ghost"
              (click)="onDismiss()"
            >
              Later
            </button>
          }
          <button
            qxIconButton="x"
            label="Dismiss the update notice"
            small
            [size]="13"
            (click)="onDismiss()"
          ></button>
        }
      </section>
    }
  `,
  styleUrl: './update-banner.css',
})
export class UpdateBannerComponent {
  protected readonly updates = inject(UpdateStore);
  /**
   * Computed from the same state that picks the buttons, so the words and the controls change
   * together.
   */
  protected readonly text = computed(() => describeUpdateState(this.updates.state()));

  /**
   * Serves both labels of the button: "Open download again" in the 'manual' state calls download()
   * just as "Update" does.
   */
  protected onUpdate(): void {
    void this.updates.download();
  }

  protected onDismiss(): void {
    this.updates.dismissBanner();
  }
}
