/*
 * Keeps pairs of resource and deed in the settings, where a stored pair means that the deed is
 * allowed.
 */
import { z } from 'zod';

import { readReceipts, writeReceipts } from './marketplace-receipts';

const REGISTRY_KEY = 'marketplace.public.permissions.v1';

const permissionSchema = z.object({ resourceId: z.string(), deed: z.string() });

const readPermissions = () => readReceipts(REGISTRY_KEY, permissionSchema);

/** What the user lets single resources from the marketplace do, on this computer. */
export const marketplacePermissions = {
  has: (resourceId: string, deed: string): boolean =>
    readPermissions().some((known) => known.resourceId === resourceId && known.deed === deed),

  // The new pair goes in front, because the list is cut at its end when it is full.
  add: (resourceId: string, deed: string): void =>
    writeReceipts(REGISTRY_KEY, [{ resourceId, deed }, ...readPermissions()]),
};
