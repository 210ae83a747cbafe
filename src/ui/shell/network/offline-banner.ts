import { Component, inject, linkedSignal } from '@angular/core';
import { RouterLink } from '@angular/router';

import { IconComponent } from '../../kit/icon/icon';
import { ShellDialogs } from '../dialogs';
import { ConnectivityService } from './connectivity';

/** Says that the connection is gone, until it is back or the user closed the notice. */
@Component({
  selector: 'qx-offline-banner',
  imports: [IconComponent, RouterLink],
  template: `
    @if (!connectivity.online() && !dismissed()) {
      <section aria-label="Connection">
        <qx-icon name="cloud" class="symbol" />
        <p>
          <strong>Connection unavailable</strong>
          {{ connectivity.state().message }}
        </p>
        <!-- It keeps the focus while it is disabled. -->
        <button
          type="button"
          class="qx-button qx-button-small"
          [attr.aria-disabled]="connectivity.checking()"
          [attr.aria-busy]="connectivity.checking()"
          (click)="connectivity.refresh()"
        >
          <qx-icon name="refresh" [size]="13" [class.qx-spin]="connectivity.checking()" />
          {{ connectivity.checking() ? 'Checking…' : 'Retry connection' }}
        </button>
        @if (dialogs.has('health')) {
          <button
            type="button"
            class="qx-button qx-button-small qx-button-ghost"
            (click)="dialogs.show('health')"
          >
            System health
          </button>
        }
        <a class="qx-button qx-button-small qx-button-ghost" routerLink="/logs">View logs</a>
        <button
          type="button"
          class="qx-icon-button qx-icon-button-small"
          title="Close"
          aria-label="Close"
          (click)="dismissed.set(true)"
        >
          <qx-icon name="x" [size]="15" />
        </button>
      </section>
    }
  `,
  styles: `
    section {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--qx-space-1) var(--qx-space-2);
      padding: var(--qx-space-1) var(--qx-space-3) var(--qx-space-1) var(--qx-space-4);
      border-bottom: 1px solid var(--qx-border);
      background: var(--qx-surface);
      font-size: var(--qx-type-small);
    }

    .symbol {
      color: var(--qx-warning);
    }

    p {
      flex: 1 1 20rem;
      min-width: 0;
      color: var(--qx-text-muted);
    }

    strong {
      margin-inline-end: var(--qx-space-1);
      color: var(--qx-text);
      font-weight: 600;
    }

    [aria-disabled='true'] {
      opacity: 0.6;
      cursor: default;
    }
  `,
})
export class OfflineBannerComponent {
  protected readonly connectivity = inject(ConnectivityService);
  protected readonly dialogs = inject(ShellDialogs);

  /** The next outage shows the notice again. */
  protected readonly dismissed = linkedSignal({
    source: this.connectivity.online,
    computation: () => false,
  });
}
