/*
 * Runs a dialog that lists marketplace items of the one type its opener asked for and installs one
 * of them. It provides its own `Catalogue`, so filters and pages belong to this dialog alone, and
 * derives its texts from the entry for that type. `install` keeps the running installation as a
 * promise, and `close` hands that promise over, whether the user leaves early or the installation
 * has succeeded.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject } from '@angular/core';

import type { MarketplaceItem } from '#shared/records/marketplace';

import { ToastService } from '../../services/toast';
import { IconComponent } from '../icon/icon';
import { IconButtonComponent } from '../icon/icon-button';
import { SelectComponent } from '../select/select';
import { ChipRowComponent } from '../small/chip-row';
import { SearchFieldComponent } from '../small/search-field';
import { Catalogue, MAX_QUERY_LENGTH } from './catalogue';
import { CatalogueItemsComponent, type CatalogueTexts } from './catalogue-items';
import { ItemInstallation } from './item-installation';
import { ITEM_TYPES } from './item-types';
import { MARKETPLACE_SORT_OPTIONS } from './marketplace';
import type { GalleryRequest, InstalledFromGallery } from './marketplace-gallery';

const PAGE_SIZES = [12, 24, 48].map((value) => ({ value, label: String(value) }));

/** The items of one type that others have published. Closes with the one that was installed. */
@Component({
  selector: 'qx-marketplace-gallery',
  imports: [
    CatalogueItemsComponent,
    ChipRowComponent,
    IconButtonComponent,
    IconComponent,
    SearchFieldComponent,
    SelectComponent,
  ],
  providers: [Catalogue, ItemInstallation],
  host: { class: 'qx-dialog' },
  templateUrl: './gallery-dialog.html',
  styleUrl: './gallery-dialog.css',
})
export class MarketplaceGalleryComponent {
  private readonly request = inject<GalleryRequest>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<Promise<InstalledFromGallery | undefined>>>(DialogRef);
  private readonly toasts = inject(ToastService);
  protected readonly catalogue = inject(Catalogue);
  protected readonly installation = inject(ItemInstallation);

  /**
   * The fields below build their texts from this one while the class is constructed, so it has to
   * stay above them, and `request` above it.
   */
  protected readonly type = ITEM_TYPES[this.request.assetType];
  private readonly plural = this.type.plural.toLowerCase();
  protected readonly title = this.request.title ?? `${this.type.plural} Gallery`;
  protected readonly subtitle =
    this.request.subtitle ??
    `Install a published ${this.type.singular} from the Orvane Marketplace.`;
  protected readonly placeholder = `Search ${this.plural} by name, keyword or category...`;
  protected readonly texts: CatalogueTexts = {
    loading: `Loading ${this.type.plural}.`,
    empty: {
      icon: this.type.icon,
      title: `No ${this.plural} published yet`,
      message: `The Marketplace is live but has no published ${this.plural} to install.`,
    },
    nothingFound: {
      title: `No ${this.plural} match these filters`,
      message: 'Try a broader search, or pick another category.',
    },
  };
  protected readonly noun = computed(() =>
    this.catalogue.total() === 1 ? this.type.singular : this.plural,
  );
  /**
   * "All" has the value undefined, the same as a `categoryId` that narrows nothing. A category
   * without a description shows its name as the hint.
   */
  protected readonly categories = computed(() => [
    { value: undefined, label: 'All' },
    ...this.catalogue.categories().map(({ id, name, description }) => ({
      value: id,
      label: name,
      hint: description || name,
    })),
  ]);

  protected readonly sorts = MARKETPLACE_SORT_OPTIONS;
  protected readonly pageSizes = PAGE_SIZES;
  protected readonly maxQueryLength = MAX_QUERY_LENGTH;

  /** What is being installed is still of interest to the opener when the gallery was left. */
  private installed: Promise<InstalledFromGallery | undefined> = Promise.resolve(undefined);

  constructor() {
    // Starts with 12 items, one of `PAGE_SIZES`, in place of the catalogue's own 24.
    this.catalogue.begin({ only: this.request.assetType, pageSize: 12 });
  }

  protected async install(item: MarketplaceItem): Promise<void> {
    // Stands before the assignment, so a second click can't replace the promise of the
    // installation that is running.
    if (this.installation.running() !== null) return;
    // Kept before it is awaited: when the dialog closes in the meantime, the opener still receives
    // the outcome.
    this.installed = this.installItem(item);
    // Without a result the gallery stays open, and the user can try again or choose another item.
    if (await this.installed) this.close();
  }

  protected close(): void {
    // Passes the promise itself, so the opener has to await it. It yields undefined when nothing
    // was installed.
    this.dialog.close(this.installed);
  }

  private async installItem(item: MarketplaceItem): Promise<InstalledFromGallery | undefined> {
    const result = await this.installation.install(item);
    if (!result) return undefined;
    const { id, version, alreadyInstalled } = result;
    if (alreadyInstalled) this.toasts.info(`'${item.name}' is already installed.`);
    else this.toasts.success(`'${item.name}' installed.`);
    // An empty or absent version leaves the key out altogether.
    return { item, installedId: id, ...(version && { version }) };
  }
}
