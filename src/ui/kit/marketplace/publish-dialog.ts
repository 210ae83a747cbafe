import type { MarketplaceItemType } from '#shared/records/marketplace';

/** A resource of this machine that is to go to the marketplace. */
export interface PublishDialogData {
  readonly type: Exclude<MarketplaceItemType, 'CONNECTOR'>;
  readonly name: string;
  readonly description: string;
  /** The resource and all that it needs, as the marketplace keeps it. */
  readonly payloadJson: string;
  readonly resourceId: string;
}
