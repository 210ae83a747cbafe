import {
  assertSafeResolvedDestination,
  type DestinationPolicy,
} from '#node/network/destination-guard';
import { ADDRESS_NOT_ALLOWED } from '#shared/records/http-action';

import { installationReceiptForResource } from '../../records/installation-receipts';
import { marketplacePermissions } from '../../records/marketplace-permissions';

// Opening a form is enough for its catalogs to send requests. Those of an app from the marketplace
// leave this machine and its network alone, until the user allows the address.

/** Where the catalog of an app may send a request. Fails with a question for the user. */
export async function catalogReach(
  appId: string | undefined,
  address: string,
): Promise<DestinationPolicy> {
  const url = URL.parse(address);
  if (!appId || !url || !installationReceiptForResource(appId, 'APP')) return {};
  const { origin } = url;
  if (marketplacePermissions.has(appId, origin)) return {};
  const policy = { allowLoopback: false, allowPrivate: false };
  await assertSafeResolvedDestination(url, 'Catalog', policy).catch((cause: unknown) => {
    const question = `This app comes from the Marketplace and wants to reach ${origin}, on this computer or its network.`;
    throw Object.assign(new Error(question, { cause }), { code: ADDRESS_NOT_ALLOWED });
  });
  return policy;
}

export const allowCatalogAddress = (appId: string, address: string): void =>
  marketplacePermissions.add(appId, new URL(address).origin);
