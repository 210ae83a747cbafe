/*
 * Prepares what the details dialog shows of one marketplace item: its button, tabs,
 * specifications, contents and checks. The item is read once when the dialog is created, so the
 * texts made from it stay as they are. Only the chosen tab and the id of the item being installed
 * are signals, and the button follows the latter. Field initialisers run from top to bottom, so
 * the item, version and contents must stay above the fields that use them.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, type Signal, computed, inject, signal } from '@angular/core';

import type { MarketplaceItem } from '#shared/records/marketplace';

import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import { dependencyText } from '../../kit/marketplace/dependency-text';
import { ITEM_TYPES, typeName } from '../../kit/marketplace/item-types';
import { TabDirective, TabsDirective } from '../../kit/tabs/tabs';
import { CHECKS, CONTENTS, DETAIL_TABS, type DetailTab, PROMISES } from './item-facts';

export interface ItemDetails {
  readonly item: MarketplaceItem;
  /** The id of the item that is being installed. */
  readonly installing: Signal<string | null>;
  /**
   * Returns nothing; the dialog sees the progress through the installing signal.
   */
  install(): void;
}

/** All that the catalogue tells about an item, before the user installs it. */
@Component({
  selector: 'qx-marketplace-item-details-dialog',
  imports: [IconButtonComponent, IconComponent, TabDirective, TabsDirective],
  host: { class: 'qx-dialog' },
  templateUrl: './item-details-dialog.html',
  styleUrl: './item-details-dialog.css',
})
export class MarketplaceItemDetailsDialogComponent {
  protected readonly details = inject<ItemDetails>(DIALOG_DATA);
  protected readonly dialog = inject<DialogRef<void>>(DialogRef);

  protected readonly item = this.details.item;
  protected readonly icon = ITEM_TYPES[this.item.type].icon;
  protected readonly type = typeName(this.item.type);
  /**
   * Stands in for an item without a current release, and also appears in the update label and the
   * package schema.
   */
  protected readonly version = this.item.currentRelease?.version ?? '1.0.0';
  protected readonly contents = dependencyText(this.item, 'dialog');
  protected readonly activeTab = signal<DetailTab>('overview');

  protected readonly isInstalling = computed(() => this.details.installing() === this.item.id);
  /**
   * Any running installation blocks this one, also that of another item. An installed item can be
   * installed again only when it has an update.
   */
  protected readonly canInstall = computed(
    () => this.details.installing() === null && (!this.item.installed || this.item.updateAvailable),
  );
  /**
   * The order decides: an installed item with an update must offer the update, so that is asked
   * before installed.
   */
  protected readonly button = computed(() => {
    const { updateAvailable, installed, installedVersion } = this.item;
    if (this.isInstalling()) return { icon: 'loader', label: 'Installing...' } as const;
    if (updateAvailable) return { icon: 'refresh', label: `Update to ${this.version}` } as const;
    return installed
      ? ({ icon: 'check', label: `Installed · ${installedVersion}` } as const)
      : ({ icon: 'download', label: 'Install Package' } as const);
  });

  protected readonly tabs = DETAIL_TABS;
  protected readonly promises = PROMISES;
  protected readonly specifications = [
    { label: 'Package Format', value: this.item.packageFormat || 'standard-bundle' },
    {
      label: 'Package Schema',
      value: `Format version ${this.item.packageVersion} · release ${this.version}`,
    },
    { label: 'Dependencies', value: this.contents },
  ];
  /**
   * A part with a count of 0 stays in the list, marked as not included.
   */
  protected readonly breakdown = CONTENTS.map(({ part, icon, title, line }) => {
    const count = this.item.dependencies[part];
    return { icon, title, line: `${count} ${line}`, isIncluded: count > 0 };
  });
  /**
   * A check that returns null or undefined for this item drops out of the list.
   */
  protected readonly checks = CHECKS.flatMap((check) => check(this.item) ?? []);
}
