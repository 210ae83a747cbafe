import { z } from 'zod';

import { MARKETPLACE_ITEM_TYPES, type MarketplaceItemType } from '#shared/records/marketplace';

import { readReceipts, writeReceipts } from './marketplace-receipts';

const REGISTRY_KEY = 'marketplace.public.installations.v1';

const receiptSchema = z.object({
  itemId: z.string().min(1).max(240),
  type: z.enum(MARKETPLACE_ITEM_TYPES),
  /** Of the package that was installed. */
  contentSha256: z.string().regex(/^[\da-f]{64}$/i),
  /** What the package became here. */
  resourceId: z.string().min(1).max(240),
  /** What the marketplace knows this installation by, through all updates. */
  installationKey: z.guid().optional(),
  releaseId: z.guid().nullish(),
  version: z.string().default('1.0.0'),
  installedAt: z.iso.datetime(),
  requiredSecrets: z.array(z.string()).default([]),
  /** Whether those had values when it was installed. */
  secretsConfigured: z.boolean().default(true),
  /** The publisher lets the installed copy be edited. */
  allowFork: z.boolean().default(true),
  /** A newer release exists that the publisher marked as a required update. */
  updateBlocked: z.boolean().default(false),
  latestKnownVersion: z.string().optional(),
  latestCheckedAt: z.iso.datetime().optional(),
  /** Of the resource as it was installed: whoever changed it since is asked before an update. */
  resourceSha256: z.string().optional(),
});

/** What was noted when a marketplace item was installed. There is one for each item. */
export type InstallationReceipt = z.infer<typeof receiptSchema>;

/** What the publisher and the marketplace decide about an installed resource. */
export type InstallationTerms = Pick<InstallationReceipt, 'allowFork' | 'updateBlocked'>;

/** Newest first. */
export const readInstallationReceipts = (): InstallationReceipt[] =>
  readReceipts(REGISTRY_KEY, receiptSchema);

export const saveInstallationReceipts = (receipts: readonly InstallationReceipt[]): void =>
  writeReceipts(REGISTRY_KEY, receipts);

/** Undefined for what did not come from the marketplace. */
export const installationReceiptForResource = (
  resourceId: string,
  type: MarketplaceItemType,
): InstallationTerms | undefined => findInstallation({ resourceId, type });

/** The newest receipt with these values. */
export const findInstallation = (
  wanted: Partial<Pick<InstallationReceipt, 'itemId' | 'resourceId' | 'type'>>,
  receipts: readonly InstallationReceipt[] = readInstallationReceipts(),
): InstallationReceipt | undefined =>
  receipts.find(
    ({ itemId, resourceId, type }) =>
      itemId === (wanted.itemId ?? itemId) &&
      resourceId === (wanted.resourceId ?? resourceId) &&
      type === (wanted.type ?? type),
  );
