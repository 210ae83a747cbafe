import { z } from 'zod';

import {
  assertSafeResolvedDestination,
  type DestinationPolicy,
} from '#node/network/destination-guard';
import { ADDRESS_NOT_ALLOWED } from '#shared/records/http-action';

import { installationReceiptForResource } from '../../records/installation-receipts';
import { readReceipts, writeReceipts } from '../../records/marketplace-receipts';

// Opening a form is enough for its catalogs to send requests. Those of an app from the marketplace
// leave this machine and its network alone, until the user allows the address.

const REGISTRY_KEY = 'marketplace.public.addresses.v1';

const permissionSchema = z.object({ appId: z.string(), origin: z.string() });

const readPermissions = () => readReceipts(REGISTRY_KEY, permissionSchema);

/** Where the catalog of an app may send a request. Fails with a question for the user. */
export async function catalogReach(
  appId: string | undefined,
  address: string,
): Promise<DestinationPolicy> {
  const url = URL.parse(address);
  if (!appId || !url || !installationReceiptForResource(appId, 'APP')) return {};
  const { origin } = url;
  const isAllowed = readPermissions().some(
    (known) => known.appId === appId && known.origin === origin,
  );
  if (isAllowed) return {};
  const policy = { allowLoopback: false, allowPrivate: false };
  await assertSafeResolvedDestination(url, 'Catalog', policy).catch((cause: unknown) => {
    const question = `This app comes from the Marketplace and wants to reach ${origin}, on this computer or its network.`;
    throw Object.assign(new Error(question, { cause }), { code: ADDRESS_NOT_ALLOWED });
  });
  return policy;
}

export function allowCatalogAddress(appId: string, address: string): void {
  const permission = { appId, origin: new URL(address).origin };
  writeReceipts(REGISTRY_KEY, [permission, ...readPermissions()]);
}
