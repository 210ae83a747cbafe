/*
 * Shows the user how data is handled, by putting fixed statements next to the state of this
 * installation. The provider rows and the telemetry flag are computed from store signals and
 * follow them; the other lists are constants handed to the template.
 */
import { Component, computed, inject } from '@angular/core';

import { ProviderStore } from '../../services/provider-store';
import { SettingsStore } from '../../services/settings-store';
import { IconComponent } from '../icon/icon';
import type { IconName } from '../icon/icons';
import { assurances, permissions, storageLocations } from './trust-facts';
import { type TrustProviderRow, trustProviderRows } from './trust-provider-row';

interface Tag {
  readonly label: string;
  readonly icon: IconName;
  readonly tone: string;
}

/** What Orvane does with the user's data, machine and network. */
@Component({
  selector: 'qx-trust-center-panel',
  imports: [IconComponent],
  templateUrl: './trust-center-panel.html',
  styleUrl: './trust-center-panel.css',
})
export class TrustCenterPanelComponent {
  private readonly providerStore = inject(ProviderStore);
  private readonly settingsStore = inject(SettingsStore);

  protected readonly providers = computed(() => trustProviderRows(this.providerStore.providers()));
  /**
   * Only an explicit false counts as off. While the settings are not loaded, undefined !== false
   * gives true, so telemetry is shown as enabled.
   */
  protected readonly telemetryEnabled = computed(
    () => this.settingsStore.settings()?.telemetryEnabled !== false,
  );
  protected readonly assurances = assurances;
  protected readonly storageLocations = storageLocations;
  protected readonly permissions = permissions;
  /**
   * Keyed by classification, so a new one fails to compile until it has a tag.
   */
  protected readonly tags: Readonly<Record<TrustProviderRow['classification'], Tag>> = {
    local: { label: '100% Local On-Device', icon: 'check', tone: 'qx-tone-success' },
    cloud: { label: 'Encrypted Cloud API', icon: 'cloud', tone: 'qx-tone-info' },
    exposed: { label: 'Unencrypted Connection', icon: 'unlock', tone: 'qx-tone-warning' },
  };

  constructor() {
    // Skipped when the settings are already there. A failed load is swallowed, which leaves the
    // panel usable without them.
    if (!this.settingsStore.settings()) this.settingsStore.load().catch(() => undefined);
  }
}
