/*
 * Asks the marketplace from time to time which releases are current, and writes the result into
 * the installation receipts. startUpdateChecks sets one early check and a repeating one, and both
 * run checkForMarketplaceUpdates. That reads the receipts, fetches the releases, compares them,
 * shows a toast where something is new and saves only if a receipt changed. The receipts are the
 * memory between checks, so a release that is already noted there is not announced again.
 */
import { messageOf } from '#shared/errors';

import { createLogger } from '../core/logger';
import { notificationService } from '../notifications/notification-service';
import {
  type InstallationReceipt,
  readInstallationReceipts,
  saveInstallationReceipts,
} from '../records/installation-receipts';
import { releasesAnswer } from './answers';
import { findResource } from './item-kinds';
import { marketplaceAddress, requestJson } from './requests';

const log = createLogger('marketplace');

const FIRST_CHECK_MS = 45_000;
const LEAST_INTERVAL_MS = 60_000;
const USUAL_INTERVAL_MS = 30 * 60_000;
const MOST_ITEMS = 200;

/**
 * Doubles as the sign that checks are running: a second start does nothing until stopUpdateChecks
 * has emptied it.
 */
let timers: readonly NodeJS.Timeout[] = [];

export function startUpdateChecks(): void {
  if (timers.length > 0) return;
  const check = () =>
    void checkForMarketplaceUpdates().catch((error: unknown) =>
      log.warn('Marketplace update check failed', { error }),
    );
  // Both timers count from the start, so with the usual interval checks come after 45 seconds, 30
  // minutes and 60 minutes. unref lets the process exit while they are pending.
  timers = [setTimeout(check, FIRST_CHECK_MS).unref(), setInterval(check, checkInterval()).unref()];
}

export function stopUpdateChecks(): void {
  // In Node, clearTimeout also ends an interval, so one call serves both timers.
  for (const timer of timers) clearTimeout(timer);
  timers = [];
}

export function checkInterval(
  set = process.env['ORVANE_MARKETPLACE_UPDATE_CHECK_INTERVAL_MS'],
): number {
  if (set === undefined) return USUAL_INTERVAL_MS;
  // A timer that is asked to wait longer does not wait at all.
  return Math.min(Math.max(Number(set) || 0, LEAST_INTERVAL_MS), 2 ** 31 - 1);
}

/** Tells the user of new releases, and keeps what a publisher insists on updating from running. */
export async function checkForMarketplaceUpdates(): Promise<void> {
  // One item can have several receipts, but it is asked about once.
  const itemIds = [...new Set(readInstallationReceipts().map(({ itemId }) => itemId))];
  if (itemIds.length === 0) return;
  const url = marketplaceAddress('/api/v1/marketplace/items/releases-status');
  for (const itemId of itemIds.slice(0, MOST_ITEMS)) url.searchParams.append('itemIds', itemId);
  // A failed request and an unreadable answer both end as an empty list. No receipt then finds a
  // release, so a block set by an earlier check stays in place.
  const answer = await requestJson(url)
    .then((value) => releasesAnswer.parse(value))
    .catch((error: unknown) => {
      log.warn('Marketplace update check failed; will retry on the next interval', {
        error: messageOf(error),
      });
      return [];
    });
  const releases = new Map(answer.map((release) => [release.itemId, release]));
  const latestCheckedAt = new Date().toISOString();
  let changed = false;
  // Something may have been installed in the meantime.
  const receipts = readInstallationReceipts().map((receipt) => {
    const release = releases.get(receipt.itemId);
    if (!release) return receipt;
    const { version: latestKnownVersion, forceUpdate } = release;
    // Any difference counts as an update. With 1.2.0 installed and a forced 1.3.0 released, the
    // receipt is blocked; once it says 1.3.0 itself, the next check lifts the block without a
    // toast.
    const hasUpdate = latestKnownVersion !== receipt.version;
    const updateBlocked = hasUpdate && forceUpdate;
    if (
      receipt.updateBlocked === updateBlocked &&
      receipt.latestKnownVersion === latestKnownVersion
    ) {
      return receipt;
    }
    // Once for each release, and once more when it becomes a required one.
    if (hasUpdate) announce(receipt, latestKnownVersion, updateBlocked);
    changed = true;
    return { ...receipt, updateBlocked, latestKnownVersion, latestCheckedAt };
  });
  // Nothing is awaited between the second reading of the receipts and this save, so no other code
  // can change them in between.
  if (changed) saveInstallationReceipts(receipts);
}

/** Nobody needs to hear of what was deleted. */
function announce(receipt: InstallationReceipt, latest: string, isRequired: boolean): void {
  const name = findResource(receipt)?.name;
  if (name === undefined) return;
  const { version } = receipt;
  notificationService.sendToast(
    isRequired
      ? {
          title: 'Marketplace update required',
          body: `"${name}" ${latest} is required — it will not run until you update from ${version}.`,
          level: 'warning',
        }
      : {
          title: 'Marketplace update available',
          body: `"${name}" ${latest} is available (you have ${version}).`,
          level: 'info',
        },
  );
}
