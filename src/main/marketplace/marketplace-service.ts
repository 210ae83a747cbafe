import type { MarketplaceInstallResult } from '#shared/records/marketplace';

import { marketplaceCategories, marketplaceItems } from './catalogue';
import { installItem } from './install-item';
import { appPackage, workflowPackage } from './packages';
import { publicationInfo, republishItem, sourceLockInfo, submitItem } from './publish-item';
import { startUpdateChecks, stopUpdateChecks } from './update-checks';

const installing = new Map<string, Promise<MarketplaceInstallResult>>();

/** What others built, and what the user offers them. */
export const marketplaceService = {
  items: marketplaceItems,
  categories: marketplaceCategories,
  submit: submitItem,
  republish: republishItem,
  publicationInfo,
  sourceLockInfo,

  /** The text that the marketplace keeps of an app. */
  appPayload: (id: string): string => JSON.stringify(appPackage(id)),
  workflowPayload: (id: string): string => JSON.stringify(workflowPackage(id)),

  /** Whoever asks twice for an item gets the answer of the first installation. */
  install(itemId: string, desktopVersion: string): Promise<MarketplaceInstallResult> {
    const running =
      installing.get(itemId) ??
      installItem(itemId, desktopVersion).finally(() => installing.delete(itemId));
    installing.set(itemId, running);
    return running;
  },

  startUpdateChecks,
  stopUpdateChecks,
};
