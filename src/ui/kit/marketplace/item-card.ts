/*
 * Shows one marketplace item as a card and derives all it says from three inputs. The item, the id
 * being installed and the details flag feed computed values that settle the icon, the texts, the
 * button and whether installing is possible. The card installs nothing itself: its outputs carry
 * no payload, so the parent has to know which item it bound here.
 */
import { Component, booleanAttribute, computed, input, output } from '@angular/core';

import type { MarketplaceItem } from '#shared/records/marketplace';

import { IconComponent } from '../icon/icon';
import { dependencyText } from './dependency-text';
import { ITEM_TYPES, typeName } from './item-types';

/** An item of the marketplace. With `details` it says all that a list has room for. */
@Component({
  selector: 'qx-marketplace-card',
  imports: [IconComponent],
  templateUrl: './item-card.html',
  styleUrl: './item-card.css',
})
export class MarketplaceCardComponent {
  readonly item = input.required<MarketplaceItem>();
  /** The id of the item that is being installed. All others wait for it. */
  readonly installing = input<string | null>(null);
  readonly details = input(false, { transform: booleanAttribute });
  readonly install = output();
  readonly open = output();

  protected readonly icon = computed(() => ITEM_TYPES[this.item().type].icon);
  protected readonly type = computed(() => typeName(this.item().type));
  protected readonly contents = computed(() => dependencyText(this.item(), 'card'));
  protected readonly isInstalling = computed(() => this.installing() === this.item().id);
  /**
   * Without details an installed item that has an update still gets the button "Installed" and
   * can't be installed.
   */
  protected readonly canUpdate = computed(() => this.details() && this.item().updateAvailable);
  /**
   * An installation of any item blocks this one too, as the marketplace page runs them one at a
   * time.
   */
  protected readonly canInstall = computed(
    () => this.installing() === null && (!this.item().installed || this.canUpdate()),
  );
  protected readonly button = computed(() => {
    if (this.isInstalling()) return { icon: 'loader', label: 'Installing…' } as const;
    if (this.canUpdate()) return { icon: 'refresh', label: 'Update' } as const;
    return this.item().installed
      ? ({ icon: 'check', label: 'Installed' } as const)
      : ({ icon: 'download', label: 'Install' } as const);
  });

  /** What matters most about the copy that is here, or the version that would come. */
  protected readonly status = computed(() => {
    // The first match wins: a required update hides an available one, and either hides missing
    // secrets. Unlike the button this ignores details, so a small card can announce an update that
    // it does not offer.
    const { installed, installedVersion, currentRelease, ...item } = this.item();
    const latest = currentRelease?.version;
    // From 1.0.0 to a current release 1.1.0 this reads "1.0.0 → 1.1.0". Only the two update texts
    // use it.
    const step = `${installedVersion} → ${latest}`;
    if (item.updateRequired) return { text: `Update required · ${step}`, tone: 'qx-tone-danger' };
    if (item.updateAvailable) return { text: `Update ${step}`, tone: 'qx-tone-info' };
    if (installed && !item.secretsConfigured) {
      return { text: 'Installed · Secrets needed', tone: 'qx-tone-warning' };
    }
    if (installed) return { text: `Installed · ${installedVersion}`, tone: '' };
    return latest ? { text: `Version ${latest}`, tone: '' } : null;
  });
}
