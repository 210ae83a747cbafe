/*
 * Draws a foldable card that says whether webhook triggers can be reached, with the relay and
 * tunnel cards inside. The state lives in PublicAccess, including whether the card is open, and
 * the trigger store adds whether any webhook exists. The head picks its text in order: the public
 * address, nothing while the state is unknown, a warning about localhost if there are webhooks,
 * and otherwise a plain hint that delivery is off. The inner cards exist only while the section is
 * open, so closing it destroys them but not the work that PublicAccess has under way.
 */
import { Component, computed, inject } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { TriggerStore } from '../trigger-store';
import { PublicAccess } from './public-access';
import { RelayCardComponent } from './relay-card';
import { TunnelCardComponent } from './tunnel-card';

/** Whether services can reach the webhook triggers, and what to do about it. */
@Component({
  selector: 'qx-access-section',
  imports: [IconComponent, RelayCardComponent, TunnelCardComponent],
  host: { class: 'qx-card', '[class.attention]': 'needsAttention()' },
  template: `
    <button
      type="button"
      class="head"
      aria-controls="tg-delivery-cards"
      [attr.aria-expanded]="access.isOpen()"
      (click)="access.isOpen.set(!access.isOpen())"
    >
      <qx-icon [name]="access.isOpen() ? 'chevron-down' : 'chevron-right'" [size]="15" />
      <span class="text">
        <strong>Public access</strong>
        @if (access.isPublic()) {
          <span class="address">{{ access.endpoint() }}</span>
        } @else if (access.info() === null) {
          <!-- Not known yet. -->
        } @else if (hasWebhooks()) {
          <span [class.purpose]="access.isOpen()">
            Webhook URLs point at <code>localhost</code>, so no external service can reach them.
            @if (access.isOpen()) {
              Existing triggers keep their configuration, but creating a new webhook trigger
              requires active delivery. Mailboxes work without it.
            }
          </span>
        } @else {
          <span
            >Off. Chat services and GitHub need it to reach this computer, mailboxes don't.</span
          >
        }
      </span>
      @if (access.isPublic() && access.relayUnhealthy()) {
        <span class="qx-badge qx-tone-warning">Needs attention</span>
      } @else if (access.isPublic()) {
        <span class="state"><span class="dot"></span>On</span>
      }
    </button>
    @if (access.isOpen()) {
      <div class="cards" id="tg-delivery-cards">
        <qx-relay-card />
        <qx-tunnel-card />
      </div>
    }
  `,
  styles: `
    :host {
      display: block;
      padding: 0;
      scroll-margin: var(--qx-space-4);
    }

    :host(.attention) {
      border-color: color-mix(in srgb, var(--qx-warning) 45%, var(--qx-border));
    }

    .head {
      display: flex;
      gap: var(--qx-space-3);
      align-items: center;
      width: 100%;
      padding: var(--qx-space-3) var(--qx-space-4);
      border: 0;
      border-radius: var(--qx-radius-large);
      background: none;
      color: var(--qx-text-muted);
      text-align: start;
      cursor: pointer;
    }

    .head:hover {
      background: var(--qx-hover);
    }

    .head > qx-icon {
      flex: none;
      align-self: start;
      margin-top: 0.125rem;
    }

    .text {
      display: flex;
      flex: 1;
      flex-wrap: wrap;
      gap: 0 var(--qx-space-3);
      align-items: baseline;
      min-width: 0;
      font-size: var(--qx-type-control);
    }

    strong {
      color: var(--qx-text);
      font-weight: 600;
    }

    .text > span {
      max-width: 46rem;
      min-width: 0;
      text-wrap: pretty;
    }

    .text:has(.purpose) {
      flex-direction: column;
    }

    .address {
      overflow: hidden;
      font-family: var(--qx-font-mono);
      font-size: var(--qx-type-small);
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    .state {
      display: inline-flex;
      gap: 0.375rem;
      align-items: center;
      font-size: var(--qx-type-small);
    }

    .dot {
      width: 0.5rem;
      height: 0.5rem;
      border-radius: 50%;
      background: var(--qx-data-success);
    }

    .cards {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(22rem, 100%), 1fr));
      gap: var(--qx-space-3);
      padding: var(--qx-space-1) var(--qx-space-4) var(--qx-space-4);
    }
  `,
})
export class AccessSectionComponent {
  /**
   * Has to be provided further up, because PublicAccess is not provided in root and this component
   * lists no providers. The two inner cards therefore get the same instance, and a change made in
   * one shows in the head at once. Nothing here calls start(), so the head stays without text
   * until the owner has done so and the first read has succeeded.
   */
  protected readonly access = inject(PublicAccess);
  /**
   * Asked only for its webhooks, since mailboxes work without public access and must not raise the
   * warning.
   */
  private readonly store = inject(TriggerStore);
  /**
   * Chooses between the two texts for a computer that cannot be reached, and feeds the warning
   * border. With no webhooks the head reads "Off" and keeps its normal border; with one it
   * explains the localhost addresses and the border turns to the warning colour.
   */
  protected readonly hasWebhooks = computed(() => this.store.webhooks().length > 0);
  /** A warning only for those whom it concerns: something waits to be reached. */
  protected readonly needsAttention = computed(
    () => this.hasWebhooks() && this.access.info() !== null && !this.access.isPublic(),
  );
}
