/*
 * Turns the shared sync status into what the card displays: a label and tone, the switch position,
 * conflicts, last sync time and error. Each value is computed from the one status in `AutoSync`
 * and has a fallback for the time before it is known. Commands go back through the same service,
 * and the new status they yield redraws the card.
 */
import { Component, computed, inject, signal } from '@angular/core';

import { SYNC_COLLECTIONS } from '#shared/sync/collections';

import { IconComponent } from '../../../kit/icon/icon';
import { LoaderComponent } from '../../../kit/small/loader';
import { AccountSessionService } from '../../../services/account-session';
import { AutoSync } from './auto-sync';
import { SYNC_STATES, collectionLabel, lastSyncedText } from './sync-texts';

/** Whether the user's work keeps in step with their other computers, and what is in the way. */
@Component({
  selector: 'qx-auto-sync-card',
  host: { '[class.open]': 'detailsOpen()' },
  imports: [IconComponent, LoaderComponent],
  providers: [AutoSync],
  templateUrl: './auto-sync-card.html',
  styleUrl: './auto-sync-card.css',
})
export class AutoSyncCardComponent {
  protected readonly account = inject(AccountSessionService);
  /**
   * Provided by this component, so its event subscription ends with the card.
   */
  protected readonly sync = inject(AutoSync);

  protected readonly collections = Object.values(SYNC_COLLECTIONS);
  protected readonly labelOf = collectionLabel;
  protected readonly detailsOpen = signal(false);

  /**
   * An undefined status reads as 'Checking…' without a tone; 'synced', for example, gives 'Up to
   * date' in the success tone.
   */
  protected readonly look = computed(() => {
    const status = this.sync.status();
    return status ? SYNC_STATES[status.state] : { label: 'Checking…', tone: '' };
  });
  /**
   * An unknown status counts as off, so the switch starts in that position.
   */
  protected readonly enabled = computed(() => this.sync.status()?.enabled === true);
  protected readonly conflicts = computed(() => this.sync.status()?.conflicts ?? []);
  protected readonly lastSynced = computed(() => lastSyncedText(this.sync.status()?.lastSyncedAt));
  /**
   * An error is passed on only in the 'failed' state; one left in the status of another state is
   * not shown.
   */
  protected readonly failure = computed(() => {
    const status = this.sync.status();
    return status?.state === 'failed' ? status.lastError : null;
  });

  /** The switch shows what holds, not what was asked for. */
  protected flip(event: Event): void {
    // Stops the browser from moving the switch itself; it moves once the status has changed, and
    // stays put if the command fails.
    event.preventDefault();
    // Asks for the opposite of the current status. A click while a command runs is dropped, not
    // queued.
    if (!this.sync.busy()) void this.sync.setEnabled(!this.enabled());
  }
}
