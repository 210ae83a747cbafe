/*
 * Builds marketplace items and pages for tests, complete enough for the types, so that a test
 * names only what matters to it.
 */
import type { MarketplaceItem, MarketplacePage } from '#shared/records/marketplace';

/** An item that nobody has installed, as far as the changes don't say otherwise. */
export const sampleItem = (
  id: string,
  changes: Partial<MarketplaceItem> = {},
): MarketplaceItem => ({
  id,
  name: `Item ${id}`,
  description: '',
  type: 'WORKFLOW',
  status: 'PUBLISHED',
  authorId: null,
  authorName: 'Ada',
  isOfficial: false,
  downloads: 0,
  installations: 0,
  rating: 0,
  packageFormat: '',
  packageVersion: 1,
  dependencies: { apps: 0, workflows: 0, forms: 0, templates: 0 },
  requiredSecrets: [],
  allowFork: true,
  installed: false,
  updateAvailable: false,
  updateRequired: false,
  secretsConfigured: true,
  ...changes,
});

/**
 * A larger total than the content stands for items on other pages. The page count, number and size
 * stay the same whatever is passed.
 */
export const pageOf = (
  content: readonly MarketplaceItem[],
  totalElements = content.length,
): MarketplacePage => ({ content, totalElements, totalPages: 1, number: 0, size: 24 });
