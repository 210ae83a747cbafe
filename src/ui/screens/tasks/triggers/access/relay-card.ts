/*
 * Shows how the relay stands and offers the step that fits. Until the relay info is read there is
 * only the heading and the description. A connected relay shows its device, its last check and any
 * problem, with buttons to sync or disconnect. One that is not connected depends on the account: a
 * sign-in under way can be reopened or cancelled, a signed-in user can connect, and anyone else is
 * asked to sign in first. The card keeps no state of its own and follows the signals of the two
 * services.
 */
import { Component, computed, inject } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { momentText } from '../../../../kit/time/moment-text';
import { AccountSessionService } from '../../../../services/account-session';
import { PublicAccess } from './public-access';

/** The relay, which takes deliveries for this computer and needs an account. */
@Component({
  selector: 'qx-relay-card',
  imports: [IconComponent],
  host: { '[class.active]': 'isChosen()' },
  template: `
    @let relay = access.relay();
    <h3>
      {{ access.relayName() }}
      @if (isChosen() && access.isPublic()) {
        <span class="qx-badge qx-tone-success">Active</span>
      } @else if (!relay?.connected) {
        <span class="qx-badge">Recommended</span>
      }
    </h3>
    <p>
      Works on Windows, macOS and Ubuntu without opening ports, installing tunnels or owning a
      domain.
    </p>
    @if (relay?.connected) {
      <p class="facts small">
        @if (access.relayUnhealthy()) {
          <span class="qx-badge qx-tone-warning">Delivery paused</span>
        } @else {
          <span class="qx-badge qx-tone-success">Connected</span>
        }
        <span>Device {{ relay?.deviceId }}</span>
        <span>{{ pollState() }}</span>
      </p>
      @if (relay?.lastError; as problem) {
        <p class="qx-note qx-tone-warning"><qx-icon name="alert" [size]="14" />{{ problem }}</p>
      }
      <div class="buttons">
        <button
          type="button"
          class="qx-button"
          [attr.aria-disabled]="access.relayBusy()"
          (click)="access.repairRelay()"
        >
          <qx-icon name="refresh" [size]="14" />
          {{
            access.relayBusy()
              ? 'Checking…'
              : access.relayUnhealthy()
                ? 'Repair relay'
                : 'Sync URLs'
          }}
        </button>
        <button
          type="button"
          class="qx-button qx-button-ghost"
          [attr.aria-disabled]="access.relayBusy()"
          (click)="access.disconnectRelay()"
        >
          Disconnect
        </button>
      </div>
    } @else if (relay) {
      <p class="small">
        Deliveries come through <code>{{ relay.apiBaseUrl }}</code>
      </p>
      <div class="buttons">
        @if (account.signingIn()) {
          <button type="button" class="qx-button" (click)="account.reopenVerification()">
            Open the sign-in page again
          </button>
          <button type="button" class="qx-button qx-button-ghost" (click)="account.cancelSignIn()">
            Cancel sign-in
          </button>
        } @else if (account.isAuthenticated()) {
          <button
            type="button"
            class="qx-button"
            [class.qx-button-primary]="!access.isPublic()"
            [attr.aria-disabled]="access.relayBusy()"
            (click)="access.connectRelay()"
          >
            <qx-icon name="plug" [size]="14" />
            {{ access.relayBusy() ? 'Connecting…' : 'Connect relay' }}
          </button>
        } @else {
          <button type="button" class="qx-button" (click)="account.signIn()">
            <qx-icon name="user" [size]="14" />Sign in to connect
          </button>
        }
      </div>
      @if (account.signingIn()) {
        <p class="small" role="status">Sign in on the page that your browser shows.</p>
      } @else if (!account.isAuthenticated()) {
        <p class="small">
          It belongs to your Orvane account. Orvane restarts with the data of the account, and you
          connect the relay here.
        </p>
      }
    }
  `,
  styleUrl: './access-card.css',
})
export class RelayCardComponent {
  /**
   * The same instance as in the section around it, so both agree on what is busy. The buttons only
   * carry aria-disabled, which does not block clicks: a click during work still reaches the
   * method, which passes relayBusy on.
   */
  protected readonly access = inject(PublicAccess);
  /**
   * Needed only while the relay is not connected. Its signals choose between the sign-in buttons
   * and the one that connects.
   */
  protected readonly account = inject(AccountSessionService);

  /**
   * Being connected is not enough: a relay can be connected while the mode names another way, and
   * then the card shows neither "Active" nor "Recommended". False while the info is unknown.
   */
  protected readonly isChosen = computed(() => this.access.info()?.mode === 'relay');
  protected readonly pollState = computed(() => {
    const relay = this.access.relay();
    // Comes first, so a finished check outranks one that is running. With both set the line keeps
    // the time of the last check and does not flicker to "Checking" on later polls.
    if (relay?.lastPollAt) return `Last checked ${momentText(relay.lastPollAt, 'seconds')}`;
    // Seen only during the very first check, before any time is known.
    if (relay?.pollInFlight) return 'Checking for deliveries…';
    // A missing relay ends up here too, though the template shows this line only for a connected
    // one.
    return relay?.polling ? 'Waits for the first check' : 'Does not check for deliveries';
  });
}
