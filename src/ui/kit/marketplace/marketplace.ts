import { Service, inject } from '@angular/core';

import { IPC } from '#shared/channels';
import type {
  MarketplaceItemType,
  MarketplaceRepublication,
  MarketplaceSubmission,
} from '#shared/records/marketplace';

import { IpcClient } from '../../services/ipc-client';

/** How the catalogue can be sorted, as choices. */
export const MARKETPLACE_SORT_OPTIONS = [
  { value: 'popular', label: 'Most installs' },
  { value: 'rating', label: 'Highest rated' },
  { value: 'newest', label: 'Newest first' },
  { value: 'name', label: 'Alphabetical' },
] as const;
export type MarketplaceSort = (typeof MARKETPLACE_SORT_OPTIONS)[number]['value'];
export const DEFAULT_MARKETPLACE_SORT: MarketplaceSort = 'popular';

/** Earlier versions kept the catalogue there. */
const OLD_CATALOGUE_KEY = 'orvane:marketplace:catalog:v1';

/** The window's way to the marketplace. A refused or failed command rejects with its sentence. */
@Service()
export class MarketplaceService {
  private readonly ipc = inject(IpcClient);

  constructor() {
    try {
      localStorage.removeItem(OLD_CATALOGUE_KEY);
    } catch {
      // Where storage is closed, nothing old is in the way.
    }
  }

  /** One page of the catalogue. Whatever is undefined or empty does not narrow it. */
  getItems(
    type?: MarketplaceItemType,
    categoryId?: string,
    query?: string,
    page = 0,
    size = 20,
    publisher: 'all' | 'official' | 'community' = 'all',
    price: 'all' | 'free' | 'paid' = 'all',
    sort = DEFAULT_MARKETPLACE_SORT,
  ) {
    return this.ipc.invoke(IPC.marketplace.items, {
      type,
      categoryId: categoryId || undefined,
      query: query || undefined,
      page,
      size,
      publisher,
      price,
      sort,
    });
  }

  getCategories() {
    return this.ipc.invoke(IPC.marketplace.categories);
  }

  install(itemId: string) {
    return this.ipc.invoke(IPC.marketplace.install, { itemId });
  }

  /** Offers a new item. Others see it once it is approved. */
  submit(input: MarketplaceSubmission) {
    return this.ipc.invoke(IPC.marketplace.submit, input);
  }

  /** Offers a new version of what `publicationInfo` knows. */
  republish(input: MarketplaceRepublication) {
    return this.ipc.invoke(IPC.marketplace.republish, input);
  }

  /** Null when this installation never published the resource. */
  publicationInfo(resourceId: string, type: MarketplaceItemType) {
    return this.ipc.invoke(IPC.marketplace.publicationInfo, { resourceId, type });
  }

  /** Null when the resource did not come from the marketplace. */
  sourceLockInfo(resourceId: string, type: MarketplaceItemType) {
    return this.ipc.invoke(IPC.marketplace.sourceLockInfo, { resourceId, type });
  }
}
