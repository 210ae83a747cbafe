import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';
import type {
  MarketplaceCategory,
  MarketplaceInstallResult,
  MarketplacePage,
  MarketplacePublicationInfo,
  MarketplaceSourceLock,
} from '#shared/records/marketplace';

export const events = eventGroup({
  /** The private marketplace changed. */
  privateMarketplaceUpdated: notYet(),
});

/** Browsing, publishing and installing marketplace items. */
export const commands = commandGroup('marketplace', {
  items: {},
  categories: {},
  submit: {},
  republish: {},
  publicationInfo: {},
  sourceLockInfo: {},
  install: { timeLimit: 30 * MINUTE },
});

export const contracts = () => ({
  items: notYet<MarketplacePage>('The marketplace'),
  categories: notYet<readonly MarketplaceCategory[]>('The marketplace'),
  submit: notYet<{ readonly itemId: string }>('The marketplace'),
  republish: notYet<{ readonly itemId: string; readonly version: string; readonly status: string }>(
    'The marketplace',
  ),
  publicationInfo: notYet<MarketplacePublicationInfo | null>('The marketplace'),
  sourceLockInfo: notYet<MarketplaceSourceLock | null>('The marketplace'),
  install: notYet<MarketplaceInstallResult>('The marketplace'),
});
