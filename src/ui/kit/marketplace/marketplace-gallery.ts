import { Dialog } from '@angular/cdk/dialog';
import { Service, inject } from '@angular/core';

import type { MarketplaceItem, MarketplaceItemType } from '#shared/records/marketplace';

import { openDialog } from '../dialog/open-dialog';

export interface GalleryOptions {
  readonly title?: string;
  readonly subtitle?: string;
}

export interface GalleryRequest extends GalleryOptions {
  readonly assetType: MarketplaceItemType;
}

export interface InstalledFromGallery {
  readonly item: MarketplaceItem;
  /** Of the resource that it became here. */
  readonly installedId: string;
  readonly version?: string;
}

/** Has the user install something of one type, without leaving the list that it belongs to. */
@Service()
export class MarketplaceGalleryService {
  private readonly dialog = inject(Dialog);

  /** Resolves with what was installed, once it is. Its list is the caller's to load again. */
  async open(
    assetType: MarketplaceItemType,
    options: GalleryOptions = {},
  ): Promise<InstalledFromGallery | undefined> {
    const { MarketplaceGalleryComponent } = await import('./gallery-dialog');
    return openDialog<InstalledFromGallery>(this.dialog, MarketplaceGalleryComponent, {
      data: { assetType, ...options } satisfies GalleryRequest,
      ariaLabel: options.title ?? `Install ${assetType.toLowerCase()} from Marketplace`,
      autoFocus: 'first-tabbable',
    });
  }
}
