/*
 * Sends resources to the marketplace, first as a new item and later as further releases of it, and
 * notes locally which item each resource became. Both ways check the package and the sign-in,
 * post, read the answer and only then write the receipt, on which later releases and the
 * publication info depend. Submissions under way are also held in memory, so that the info can
 * wait for them before it reads the receipts.
 */
import { z } from 'zod';

import {
  MARKETPLACE_ITEM_TYPES,
  type MarketplaceItemType,
  type MarketplacePublicationInfo,
  type MarketplaceRepublication,
  type MarketplaceSourceLock,
  type MarketplaceSubmission,
} from '#shared/records/marketplace';
import { isRecord, parseJson } from '#shared/workflow/json-value';

import { sha256 } from '../core/crypto';
import { createLogger } from '../core/logger';
import { findInstallation } from '../records/installation-receipts';
import { readReceipts, writeReceipts } from '../records/marketplace-receipts';
import { releaseAnswer, submissionAnswer } from './answers';
import { isSignedIn, itemAddress, marketplaceAddress, post, readAnswer } from './requests';

const log = createLogger('marketplace');

const REGISTRY_KEY = 'marketplace.public.publications.v1';
/**
 * Counted in bytes of UTF-8, and in decimal megabytes.
 */
const MOST_BYTES = 5_000_000;

/**
 * Describes receipts that are already stored as well as new ones, so a stricter or additional
 * field here also applies to what earlier runs wrote.
 */
const receiptSchema = z.object({
  resourceId: z.string().min(1).max(240),
  type: z.enum(MARKETPLACE_ITEM_TYPES),
  itemId: z.string().min(1),
  lastPublishedVersion: z.string().min(1),
  lastPublishedContentSha256: z.string().regex(/^[\da-f]{64}$/i),
  publishedAt: z.iso.datetime(),
});

/** Which item of the marketplace a resource of this installation became. */
type PublicationReceipt = z.infer<typeof receiptSchema>;

/** New items on their way to the marketplace, by their resource. */
const submitting = new Map<string, Promise<unknown>>();
const keyOf = (resourceId: string, type: MarketplaceItemType) => `${type}:${resourceId}`;

/** Offers a resource as a new item. Others see it when the marketplace has approved it. */
export function submitItem(
  submission: MarketplaceSubmission,
): Promise<{ readonly itemId: string }> {
  const key = keyOf(submission.resourceId, submission.type);
  // `finally` never runs its callback synchronously, so the entry is set before it can be deleted,
  // even when the checks fail at once. The deletion also follows a failure, so the info doesn't
  // wait for a submission that has ended.
  const sent = sendItem(submission).finally(() => submitting.delete(key));
  submitting.set(key, sent);
  return sent;
}

async function sendItem({
  resourceId,
  allowFork = true,
  ...item
}: MarketplaceSubmission): Promise<{ readonly itemId: string }> {
  const { type, productContentJson } = item;
  assertPublishable(productContentJson);
  // `price` stands after the spread and so overrides whatever was handed in. The resource id was
  // split off above and isn't sent.
  const answer = await post(marketplaceAddress('/api/v1/marketplace/submit'), {
    ...item,
    price: 0,
    allowFork,
  });
  const { id: itemId } = readAnswer(submissionAnswer, answer);
  const version = packageVersion(productContentJson);
  remember({ resourceId, type, itemId, lastPublishedVersion: version }, productContentJson);
  return { itemId };
}

/** Offers the next version of an item that this installation published. */
export async function republishItem({
  resourceId,
  type,
  version,
  releaseNotes = null,
  productContentJson,
  allowFork = true,
  forceUpdate = false,
}: Omit<MarketplaceRepublication, 'releaseNotes'> & {
  readonly releaseNotes?: string | null;
}): Promise<{ readonly itemId: string; readonly version: string; readonly status: string }> {
  assertPublishable(productContentJson);
  // Looked up before anything is posted, because the address of the request needs the item id from
  // the receipt.
  const published = publicationOf(resourceId, type);
  if (!published) {
    throw new Error('This item has not been published to the Marketplace yet — submit it first.');
  }
  const { itemId } = published;
  const answer = await post(itemAddress(itemId, 'releases'), {
    version,
    releaseNotes,
    minimumDesktopVersion: null,
    productContentJson,
    publish: false,
    allowFork,
    forceUpdate,
  });
  const release = readAnswer(releaseAnswer, answer);
  // Notes the version that the marketplace answered with, not the one that was asked for.
  remember({ resourceId, type, itemId, lastPublishedVersion: release.version }, productContentJson);
  return { itemId, version: release.version, status: release.status };
}

/**
 * Null for what this installation never published. It waits for an item on its way: whoever left the
 * dialog meanwhile and comes back would send a second one.
 */
export async function publicationInfo(
  resourceId: string,
  type: MarketplaceItemType,
): Promise<MarketplacePublicationInfo | null> {
  // A failed submission is reported to whoever started it. Here it only means that the waiting is
  // over, and the receipts decide.
  await submitting.get(keyOf(resourceId, type))?.catch(() => undefined);
  const published = publicationOf(resourceId, type);
  if (!published) return null;
  const { itemId, lastPublishedVersion } = published;
  return { itemId, lastPublishedVersion };
}

/** Null for what did not come from the marketplace. */
export function sourceLockInfo(
  resourceId: string,
  type: MarketplaceItemType,
): MarketplaceSourceLock | null {
  // Looks among the installed items, not the published ones, so a resource that the user made and
  // published gives null.
  const installed = findInstallation({ resourceId, type });
  return installed ? { locked: !installed.allowFork, itemId: installed.itemId } : null;
}

function assertPublishable(productContentJson: string): void {
  if (Buffer.byteLength(productContentJson) > MOST_BYTES) {
    throw new Error('Marketplace item payload is too large (maximum 5 MB).');
  }
  if (!isSignedIn()) {
    throw new Error('Sign in to Orvane Desktop before publishing to Marketplace.');
  }
}

const publicationOf = (resourceId: string, type: MarketplaceItemType) =>
  readReceipts(REGISTRY_KEY, receiptSchema).find(isFor(resourceId, type));

/**
 * Shared by the lookup and the replacement, so both agree on what counts as the same resource: id
 * and type together.
 */
const isFor = (resourceId: string, type: MarketplaceItemType) => (receipt: PublicationReceipt) =>
  receipt.resourceId === resourceId && receipt.type === type;

/** What was published stays published when this fails. */
function remember(
  published: Omit<PublicationReceipt, 'lastPublishedContentSha256' | 'publishedAt'>,
  productContentJson: string,
): void {
  const isReplaced = isFor(published.resourceId, published.type);
  const receipt: PublicationReceipt = {
    ...published,
    lastPublishedContentSha256: sha256(productContentJson),
    publishedAt: new Date().toISOString(),
  };
  // An error thrown here would make a successful submission look failed and invite a second one,
  // so it is only logged.
  try {
    // Taking out the old receipt keeps one per resource; the new one goes to the front.
    const others = readReceipts(REGISTRY_KEY, receiptSchema).filter((other) => !isReplaced(other));
    writeReceipts(REGISTRY_KEY, [receipt, ...others]);
  } catch (error) {
    log.warn('What was published could not be noted', { itemId: published.itemId, error });
  }
}

/** Where packages say which version they are. */
const VERSION_PLACES = [
  ['version'],
  ['workflowVersion'],
  ['manifest', 'version'],
  ['workflow', 'workflowVersion'],
  ['rootWorkflow', 'workflowVersion'],
  ['template', 'version'],
];

export function packageVersion(productContentJson: string): string {
  const content = parseJson(productContentJson);
  // Follows each path step by step. Once a value on the way isn't an object, the rest of that path
  // gives undefined, so text that isn't JSON simply yields no version.
  const versions = VERSION_PLACES.map((path) =>
    path.reduce<unknown>((value, key) => (isRecord(value) ? value[key] : undefined), content),
  );
  // Needs three numbers at the start and ignores what follows: `3.1.0-rc1` is taken whole, while
  // `v2` and `1.0` are passed over. The first match in the order of the places wins.
  const isVersion = (value: unknown) => typeof value === 'string' && /^\d+\.\d+\.\d+/.test(value);
  return String(versions.find(isVersion) ?? '1.0.0');
}
