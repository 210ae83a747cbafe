import {
  MINUTE,
  answers,
  carries,
  commandGroup,
  eventGroup,
  takes,
} from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import {
  MARKETPLACE_ITEM_TYPES,
  type MarketplaceCategory,
  type MarketplaceInstallResult,
  type MarketplacePage,
  type MarketplacePublicationInfo,
  type MarketplaceSourceLock,
} from '#shared/records/marketplace';

export const events = eventGroup({
  /** The private marketplace changed. Nothing tells of it yet. */
  privateMarketplaceUpdated: carries<void>(),
});

/** Browsing, publishing and installing marketplace items. */
export const commands = commandGroup('marketplace', {
  items: {},
  categories: {},
  submit: {},
  republish: {},
  publicationInfo: {},
  sourceLockInfo: {},
  /** Waits for the user's word. */
  install: { timeLimit: 30 * MINUTE, slowAfter: 30 * MINUTE },
});

const itemType = () => z.enum(MARKETPLACE_ITEM_TYPES);
const packageText = () => z.string().min(2).max(5_000_000);
const resourceId = () => z.string().min(1).max(240);

const query = () =>
  z.object({
    type: itemType().optional(),
    categoryId: z.guid().optional(),
    query: z.string().max(200).optional(),
    publisher: z.enum(['all', 'official', 'community']).optional(),
    price: z.enum(['all', 'free', 'paid']).optional(),
    sort: z.enum(['popular', 'rating', 'newest', 'name']).optional(),
    /** Counts from 0. */
    page: z.int().min(0).optional(),
    size: z.int().min(1).max(100).optional(),
  });

const submission = () =>
  z.object({
    name: z.string().trim().min(1).max(200),
    description: z.string().trim().min(1).max(5000),
    type: itemType(),
    categoryId: z.string().nullish(),
    price: z.number().min(0).max(1_000_000),
    productContentJson: packageText(),
    resourceId: resourceId(),
    allowFork: z.boolean().optional(),
  });

const republication = () =>
  z.object({
    resourceId: resourceId(),
    type: itemType(),
    version: z.string().trim().min(1).max(80),
    releaseNotes: z.string().max(10_000).optional(),
    productContentJson: packageText(),
    allowFork: z.boolean().optional(),
    forceUpdate: z.boolean().optional(),
  });

const resource = () => z.object({ resourceId: resourceId(), type: itemType() });

export const contracts = () => ({
  items: takes(() => query().optional()).answers<MarketplacePage>(),
  categories: answers<readonly MarketplaceCategory[]>(),
  /** A new item. Others see it once the marketplace has approved it. */
  submit: takes(submission).answers<{ readonly itemId: string }>(),
  /** A new version of what `publicationInfo` knows. */
  republish: takes(republication).answers<{
    readonly itemId: string;
    readonly version: string;
    readonly status: string;
  }>(),
  /** Null for what this installation never published. */
  publicationInfo: takes(resource).answers<MarketplacePublicationInfo | null>(),
  /** Null for what did not come from the marketplace. */
  sourceLockInfo: takes(resource).answers<MarketplaceSourceLock | null>(),
  /** Asks the user first when the item can do much, or replaces what was changed here. */
  install: takes(() => z.object({ itemId: z.guid() })).answers<MarketplaceInstallResult>(),
});
