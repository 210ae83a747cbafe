import { Component, computed, inject } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { CopyButtonComponent } from '../../../../kit/small/copy-button';
import { PublicAccess } from './public-access';

/** The tunnel, which needs no account and lasts as long as Orvane runs. */
@Component({
  selector: 'qx-tunnel-card',
  imports: [CopyButtonComponent, IconComponent],
  host: { '[class.active]': 'isChosen()' },
  template: `
    @let tunnel = access.info()?.tunnel;
    <h3>
      Temporary tunnel
      @if (isChosen() && access.isPublic()) {
        <span class="qx-badge qx-tone-success">Active</span>
      }
    </h3>
    <p>A public address that forwards to this computer, for quick testing without a domain.</p>
    @if (url(); as url) {
      <div class="url">
        <code [title]="url">{{ url }}</code>
        <qx-copy-button title="Copy the address" [text]="url" />
      </div>
      @if (tunnel?.reclaiming) {
        <p class="small" role="status">
          It runs at another address for now, and tries to get this one back.
        </p>
      } @else if (tunnel?.status === 'starting') {
        <p class="small" role="status">It is connecting to this address again…</p>
      }
      <div class="buttons">
        <button
          type="button"
          class="qx-button"
          [attr.aria-disabled]="access.tunnelWork() !== null"
          (click)="access.stopTunnel()"
        >
          <qx-icon name="stop" [size]="14" />Stop tunnel
        </button>
      </div>
    } @else {
      @if (tunnel?.status === 'error') {
        <p class="qx-note qx-tone-danger">
          <qx-icon name="alert" [size]="14" />{{
            tunnel?.error || 'The tunnel could not be opened. Try again.'
          }}
        </p>
      }
      <div class="buttons">
        <button
          type="button"
          class="qx-button"
          [attr.aria-disabled]="access.tunnelWork() !== null"
          (click)="access.startTunnel()"
        >
          <qx-icon name="globe" [size]="14" />
          {{ access.tunnelWork() === 'opening' ? 'Opening tunnel…' : 'Start temporary tunnel' }}
        </button>
        @if (access.tunnelWork() === 'opening') {
          <button type="button" class="qx-button qx-button-ghost" (click)="access.stopTunnel()">
            Cancel
          </button>
        }
      </div>
    }
  `,
  styleUrl: './access-card.css',
})
export class TunnelCardComponent {
  protected readonly access = inject(PublicAccess);

  protected readonly isChosen = computed(() => this.access.info()?.mode === 'tunnel');
  /** Its address, also while it is on the way back to it. */
  protected readonly url = computed(() => {
    const info = this.access.info();
    if (info?.tunnel.status === 'on' && !info.tunnel.reclaiming) return info.tunnel.url;
    const isComing = info?.tunnel.status === 'on' || info?.tunnel.status === 'starting';
    return isComing ? (info?.tunnelStableUrl ?? info?.tunnel.url) : null;
  });
}
