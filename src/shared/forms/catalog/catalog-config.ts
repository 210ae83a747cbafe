/*
 * Turns catalog settings of unknown shape into a complete configuration, replacing what does not
 * fit instead of reporting it. The main function settles the default order and page size first,
 * because the lists offered to the user are built around them, and hands source and preview to
 * normalizers that can also be called alone. Results get their own lists and preview object, so
 * the shared defaults are not changed through them.
 */
import type { z } from 'zod';

import { type CatalogItem, normalizeCatalogItem } from '#shared/forms/catalog/catalog-item';
import {
  CATALOG_DEFAULT_PAGE_SIZE,
  CATALOG_MAX_ITEMS,
  CATALOG_MAX_PAGE_SIZE,
  CATALOG_PAGE_SIZE_OPTIONS,
  CATALOG_SORT_IDS,
  type CatalogSortId,
} from '#shared/forms/catalog/catalog-limits';
import type { catalogConfigSchema } from '#shared/forms/catalog/catalog-schema';
import { asText, clampInteger, nonEmpty } from '#shared/forms/catalog/read-value';
import { isRecord, recordOf } from '#shared/workflow/json-value';

type StoredConfig = z.infer<typeof catalogConfigSchema>;
type StoredSource = StoredConfig['source'];
/**
 * Optional in stored settings, but filled in by normalizeCatalogSource, so readers of a
 * CatalogSource need no check for them.
 */
type AlwaysThere = 'items' | 'method' | 'headers' | 'params' | 'mode';

export type CatalogPreview = StoredConfig['preview'];

/** Where the items of a catalog come from. */
export type CatalogSource = StoredSource & Required<Pick<StoredSource, AlwaysThere>>;

/** The settings of a catalog field, complete and within their limits. */
export type CatalogConfig = Omit<StoredConfig, 'source' | 'selectLabel'> & {
  readonly source: CatalogSource;
  /** On the button that picks an item. */
  readonly selectLabel: string;
};

const DEFAULT_SORTS: readonly CatalogSortId[] = ['featured', 'title-asc', 'title-desc'];
const PREVIEW_MODES = ['none', 'html', 'markdown', 'text', 'image'] as const;
const DEFAULT_PREVIEW: CatalogPreview = { mode: 'html', height: 320 };
/**
 * Leaves out 'inline', which is what an unknown or absent type becomes.
 */
const SOURCE_TYPES = ['url', 'connector', 'templates'] as const;

export const defaultCatalogConfig = (): CatalogConfig => normalizeCatalogConfig({});

/** Settings from anywhere, with a default for whatever does not fit. */
export function normalizeCatalogConfig(raw: unknown): CatalogConfig {
  const given = recordOf(raw);
  const { layout, columns } = given;
  // Must be known before sortOffers runs, which adds it to the offers if it is absent.
  const defaultSort = sortId(given.defaultSort) ?? 'featured';
  const pageSize = clampInteger(
    given.pageSize,
    1,
    CATALOG_MAX_PAGE_SIZE,
    CATALOG_DEFAULT_PAGE_SIZE,
  );
  return {
    source: normalizeCatalogSource(given.source),
    layout: layout === 'list' ? 'list' : 'grid',
    columns: columns === 2 || columns === 4 ? columns : 3,
    pageSize,
    pageSizeOptions: pageSizes(given.pageSizeOptions, pageSize),
    sortOptions: sortOffers(given.sortOptions, defaultSort),
    defaultSort,
    searchable: flag(given.searchable, true),
    showCategories: flag(given.showCategories, true),
    showTags: flag(given.showTags, false),
    defaultItemId: nonEmpty(given.defaultItemId),
    preview: normalizePreview(given.preview, DEFAULT_PREVIEW),
    selectLabel: nonEmpty(given.selectLabel) ?? 'Use this',
    emptyMessage: nonEmpty(given.emptyMessage),
  };
}

const sortId = (value: unknown) => CATALOG_SORT_IDS.find((id) => id === value);

/**
 * Only null and undefined take the fallback; 0 and an empty text count as a given false.
 */
const flag = (value: unknown, fallback: boolean): boolean =>
  value == null ? fallback : Boolean(value);

/** Always has the size that the picker starts with. */
function pageSizes(given: unknown, pageSize: number): number[] {
  // An absent or empty list takes the standard sizes. Entries that come out as 0 are dropped, so a
  // list without one usable size ends up with pageSize alone.
  const sizes =
    Array.isArray(given) && given.length > 0
      ? given
          .map((size: unknown) => clampInteger(size, 1, CATALOG_MAX_PAGE_SIZE, 0))
          .filter(Boolean)
      : CATALOG_PAGE_SIZE_OPTIONS;
  // The set removes duplicates, and the comparison is by number because a plain sort would put 100
  // before 24. With pageSize 24, the sizes 48, 12 and 12 become 12, 24, 48.
  return [...new Set([...sizes, pageSize])].sort((a, b) => a - b);
}

/** Always has the order that the picker starts with, unless it offers none. */
function sortOffers(given: unknown, defaultSort: CatalogSortId): CatalogSortId[] {
  // Unknown ids vanish, as an empty list adds nothing in flatMap. Only a value that is no list
  // brings the defaults; an empty list stays empty and means no choice of order.
  const offers = Array.isArray(given)
    ? given.flatMap((id: unknown) => sortId(id) ?? [])
    : [...DEFAULT_SORTS];
  // With the default 'featured', an offer of just 'title-asc' becomes 'featured', 'title-asc'.
  return offers.length === 0 || offers.includes(defaultSort) ? offers : [defaultSort, ...offers];
}

export function normalizePreview(raw: unknown, fallback: CatalogPreview): CatalogPreview {
  // Copied, since the fallback may be the shared DEFAULT_PREVIEW.
  if (!isRecord(raw)) return { ...fallback };
  // Mode and height fall back one by one, but a missing title is not taken from the fallback.
  return {
    mode: PREVIEW_MODES.find((mode) => mode === raw.mode) ?? fallback.mode,
    title: nonEmpty(raw.title),
    height: clampInteger(raw.height, 120, 1400, fallback.height ?? 320),
  };
}

export function normalizeCatalogSource(raw: unknown): CatalogSource {
  const given = recordOf(raw);
  // Catalogs were once records of their own; each became a collection of its name.
  const isLegacy = given.type === 'catalog';
  // The old type has to be caught before the search in SOURCE_TYPES, which would not find it and
  // would make the source 'inline'. A source with type 'catalog' and catalogName 'Letters' becomes
  // 'templates' with collection 'Letters', unless it names a collection itself.
  const type = isLegacy
    ? 'templates'
    : (SOURCE_TYPES.find((known) => known === given.type) ?? 'inline');
  // Settings that belong to another type are kept as well: a url survives on a connector source.
  return {
    type,
    items: itemsOf(given.items),
    collection: nonEmpty(given.collection) ?? (isLegacy ? nonEmpty(given.catalogName) : undefined),
    connectorId: nonEmpty(given.connectorId),
    connectorName: nonEmpty(given.connectorName),
    toolName: nonEmpty(given.toolName),
    arguments: textsOf(given.arguments),
    url: nonEmpty(given.url),
    method: given.method === 'POST' ? 'POST' : 'GET',
    headers: pairsOf(given.headers),
    params: pairsOf(given.params),
    itemsPath: nonEmpty(given.itemsPath),
    totalPath: nonEmpty(given.totalPath),
    map: textsOf(given.map),
    // Only an address can be asked for one page: the others give all they have.
    mode: type === 'url' && given.mode === 'server' ? 'server' : 'client',
    queryKeys: textsOf(given.queryKeys),
    sortValues: textsOf(given.sortValues),
  };
}

/** Stored items stay as they are. Anything else is read like the record of another source. */
const itemsOf = (given: unknown): CatalogItem[] =>
  listOf(given)
    .slice(0, CATALOG_MAX_ITEMS)
    .map((item, index) => (isItem(item) ? item : normalizeCatalogItem(item, undefined, index)));

/**
 * Checks id and title only, so the other fields of a stored item pass through unexamined.
 */
const isItem = (value: unknown): value is CatalogItem =>
  isRecord(value) && typeof value.id === 'string' && typeof value.title === 'string';

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/**
 * Keeps order, count and repeated keys; an entry that is no record still yields a pair.
 */
const pairsOf = (given: unknown) =>
  listOf(given).map((pair) => {
    const { key, value } = recordOf(pair);
    return { key: asText(key), value: asText(value) };
  });

/**
 * Gives undefined for anything but a record, so an absent mapping stays distinct from an empty
 * one.
 */
const textsOf = (given: unknown): Record<string, string> | undefined =>
  isRecord(given)
    ? Object.fromEntries(Object.entries(given).map(([key, value]) => [key, asText(value)]))
    : undefined;
