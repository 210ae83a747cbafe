/*
 * Fetches pages of items and the list of categories from the marketplace, and keeps the answers in
 * the settings under a key made from the address. Both go through `read`, which chooses between
 * the kept answer and a new request by age. What is installed here is joined to a page only after
 * that, so a kept page still shows an installation made a moment ago.
 */
import type { z } from 'zod';

import type {
  MarketplaceCategory,
  MarketplaceItem,
  MarketplacePage,
  MarketplaceQuery,
} from '#shared/records/marketplace';
import { isRecord, parseJson } from '#shared/workflow/json-value';

import { sha256 } from '../core/crypto';
import { settingsRepo } from '../database/repos/settings-repo';
import {
  findInstallation,
  type InstallationReceipt,
  readInstallationReceipts,
} from '../records/installation-receipts';
import { type CatalogueItem, categoriesAnswer, pageAnswer } from './answers';
import { findResource } from './item-kinds';
import { marketplaceAddress, readAnswer, requestJson } from './requests';

const CACHE_PREFIX = 'marketplace.public.catalog.v1.';
const GOOD_FOR_MS = 24 * 60 * 60_000;
const REFRESH_AFTER_MS = 60 * 60_000;

/** One page of what others published, with what this installation has of it. */
export async function marketplaceItems({
  type,
  categoryId,
  query,
  publisher,
  sort,
  page = 0,
  size = 20,
}: MarketplaceQuery = {}): Promise<MarketplacePage> {
  const url = marketplaceAddress('/api/v1/marketplace/items');
  // The size is held between 1 and 100: 0 asks for 1, and 500 for 100.
  const asked = {
    page,
    size: Math.min(Math.max(size, 1), 100),
    type,
    categoryId,
    query: query?.trim(),
    publisher: publisher === 'all' ? undefined : publisher,
    sort,
  };
  // Leaving out empty filters, in a fixed order, gives equal questions the same address and so the
  // same kept answer. Page 0 is still sent.
  for (const [key, value] of Object.entries(asked)) {
    if (value !== undefined && value !== '') url.searchParams.set(key, String(value));
  }
  const answer = await read(url, pageAnswer, ({ content }) => content.length === 0);
  const receipts = readInstallationReceipts();
  return { ...answer, content: answer.content.map((item) => withInstallation(item, receipts)) };
}

export const marketplaceCategories = (): Promise<readonly MarketplaceCategory[]> =>
  read(marketplaceAddress('/api/v1/marketplace/categories'), categoriesAnswer, (all) => !all[0]);

function withInstallation(
  item: CatalogueItem,
  receipts: readonly InstallationReceipt[],
): MarketplaceItem {
  const receipt = findInstallation({ itemId: item.id, type: item.type }, receipts);
  // A receipt alone isn't enough: once the user has deleted the resource, the item counts as not
  // installed.
  if (!receipt || !findResource(receipt)) {
    return {
      ...item,
      installed: false,
      updateAvailable: false,
      updateRequired: false,
      secretsConfigured: true,
    };
  }
  const { version, updateBlocked, secretsConfigured } = receipt;
  // Any difference in version counts as an update, without comparing which is later.
  // `updateRequired` comes from the receipt and not from this page.
  return {
    ...item,
    installed: true,
    installedVersion: version,
    updateAvailable: !!item.currentRelease && item.currentRelease.version !== version,
    updateRequired: updateBlocked,
    secretsConfigured,
  };
}

/**
 * Answers from the last day's answers if it can, and asks again behind the user's back when those are
 * an hour old. While the marketplace is away, an older answer is better than none.
 */
async function read<Schema extends z.ZodType>(
  url: URL,
  schema: Schema,
  isEmpty: (answer: z.infer<Schema>) => boolean,
): Promise<z.infer<Schema>> {
  const key = CACHE_PREFIX + sha256(url.href);
  const refresh = async (): Promise<z.infer<Schema>> => {
    // The raw value is stored, not the parsed answer, because `readKept` puts it through the
    // schema again.
    const value = await requestJson(url);
    const answer = readAnswer(schema, value);
    // Who finds nothing looks again, and must not be told the same for an hour.
    if (isEmpty(answer)) settingsRepo.remove(key);
    else settingsRepo.set(key, JSON.stringify({ savedAt: Date.now(), value }));
    return answer;
  };
  const kept = readKept(key, schema);
  // With nothing kept, a failed request reaches the caller.
  if (!kept) return refresh();
  const age = Date.now() - kept.savedAt;
  // An answer of 30 hours waits for a new one and is used only if that fails. One of 3 hours is
  // returned at once while a refresh runs, and one of 20 minutes causes no request.
  if (age > GOOD_FOR_MS) return refresh().catch(() => kept.answer);
  // Nobody awaits this refresh, so its failure is caught here to avoid an unhandled rejection.
  if (age >= REFRESH_AFTER_MS) refresh().catch(() => {});
  return kept.answer;
}

function readKept<Schema extends z.ZodType>(key: string, schema: Schema) {
  const entry = parseJson(settingsRepo.get(key) ?? '');
  // Without a finite time the age would be NaN, both comparisons in `read` would be false, and the
  // entry would never be refreshed.
  if (!isRecord(entry) || !Number.isFinite(entry.savedAt)) return undefined;
  // An entry that no longer fits the schema counts as none, which makes `read` ask anew.
  const { success, data } = schema.safeParse(entry.value);
  return success ? { savedAt: Number(entry.savedAt), answer: data } : undefined;
}
