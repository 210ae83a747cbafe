/*
 * Shows a notice with the current message while ConnectivityService reports no connection and the
 * user has not closed it. Retrying calls refresh, which joins a check already under way, so the
 * button can stay clickable and is marked as disabled only through ARIA. The other actions open
 * the health dialog, lead to the logs or set the dismissed flag, which belongs to this component
 * and leaves the connection state untouched.
 */
import { Component, inject, linkedSignal } from '@angular/core';
import { RouterLink } from '@angular/router';

import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import { ShellDialogs } from '../dialogs';
import { ConnectivityService } from './connectivity';

/** Says that the connection is gone, until it is back or the user closed the notice. */
@Component({
  selector: 'qx-offline-banner',
  imports: [IconButtonComponent, IconComponent, RouterLink],
  template: `
    @if (!connectivity.online() && !dismissed()) {
      <section aria-label="Connection">
        <qx-icon name="cloud" [size]="15" />
        <p [title]="connectivity.state().message">
          <strong>Connection unavailable</strong>
          <span>{{ connectivity.state().message }}</span>
        </p>
        <!-- It keeps the focus while it is disabled. -->
        <button
          type="button"
          class="qx-button qx-button-small qx-button-ghost"
          [attr.aria-disabled]="connectivity.checking()"
          [attr.aria-busy]="connectivity.checking()"
          (click)="connectivity.refresh()"
        >
          <qx-icon name="refresh" [size]="13" [class.qx-spin]="connectivity.checking()" />
          <b>{{ connectivity.checking() ? 'Checking…' : 'Retry connection' }}</b>
        </button>
        <button
          type="button"
          class="qx-button qx-button-small qx-button-ghost more"
          (click)="dialogs.show('health')"
        >
          System health
        </button>
        <a class="qx-button qx-button-small qx-button-ghost more" routerLink="/logs">View logs</a>
        <button
          qxIconButton="x"
          label="Close"
          small
          [size]="15"
          (click)="dismissed.set(true)"
        ></button>
      </section>
    }
  `,
  styleUrl: './offline-banner.css',
})
export class OfflineBannerComponent {
  protected readonly connectivity = inject(ConnectivityService);
  protected readonly dialogs = inject(ShellDialogs);

  /** The next outage shows the notice again. */
  protected readonly dismissed = linkedSignal({
    source: this.connectivity.online,
    // Runs again when the online flag changes, whatever its new value. Repeated failed checks
    // leave that flag at false, so a closed notice stays closed even if the message changes; going
    // online and offline again brings it back.
    computation: () => false,
  });
}
