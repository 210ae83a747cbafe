/** The most items that a catalog may hold itself. */
export const CATALOG_MAX_ITEMS = 2000;
/**
 * The schema refuses any page size above this, both for the chosen size and for each size on
 * offer.
 */
export const CATALOG_MAX_PAGE_SIZE = 96;
export const CATALOG_DEFAULT_PAGE_SIZE = 6;
export const CATALOG_PAGE_SIZE_OPTIONS: readonly number[] = [4, 6, 8, 12, 24];

/**
 * The sort control offers the orders in this sequence. `featured` has no comparison in the query
 * code, so it leaves the items in the order they came in.
 */
export const CATALOG_SORT_IDS = [
  'featured',
  'title-asc',
  'title-desc',
  'newest',
  'oldest',
  'popular',
  'price-asc',
  'price-desc',
] as const;
export type CatalogSortId = (typeof CATALOG_SORT_IDS)[number];

/**
 * Typed by sort id, so adding an id without a label fails to compile.
 */
const SORT_LABELS: Readonly<Record<CatalogSortId, string>> = {
  featured: 'Featured',
  'title-asc': 'Name (A–Z)',
  'title-desc': 'Name (Z–A)',
  newest: 'Newest first',
  oldest: 'Oldest first',
  popular: 'Most popular',
  'price-asc': 'Price (low to high)',
  'price-desc': 'Price (high to low)',
};

/** The orders as the sort control offers them. */
export const CATALOG_SORT_OPTIONS = CATALOG_SORT_IDS.map((value) => ({
  value,
  label: SORT_LABELS[value],
}));
