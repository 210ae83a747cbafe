import type { CatalogSource } from '#shared/forms/catalog/catalog-config';
import { type CatalogItem, normalizeCatalogItem } from '#shared/forms/catalog/catalog-item';
import { CATALOG_MAX_ITEMS, type CatalogSortId } from '#shared/forms/catalog/catalog-limits';
import { asNumber, readPath } from '#shared/forms/catalog/read-value';
import { isRecord } from '#shared/workflow/json-value';

/** What somebody who looks through a catalog asks for. An empty text asks for nothing. */
export interface CatalogQuery {
  readonly search: string;
  readonly category: string;
  readonly tag: string;
  readonly sort: CatalogSortId;
  /** Begins with 1. */
  readonly page: number;
  readonly pageSize: number;
}

export interface CatalogPage {
  readonly items: readonly CatalogItem[];
  /** How many items there are on all pages. */
  readonly total: number;
  readonly page: number;
  readonly pageCount: number;
  /** The places of the first and the last item shown, from 1; both 0 when there is none. */
  readonly rangeStart: number;
  readonly rangeEnd: number;
}

/** Searches, sorts and pages a list that is there as a whole. */
export function queryCatalogItems(items: readonly CatalogItem[], query: CatalogQuery): CatalogPage {
  const { category, tag, sort } = query;
  const search = query.search.trim().toLowerCase();
  const found = items.filter(
    (item) =>
      (!category || item.category === category) &&
      (!tag || item.tags?.includes(tag)) &&
      (!search || searchText(item).includes(search)),
  );

  const size = Math.max(1, query.pageSize);
  const total = found.length;
  const pageCount = Math.max(1, Math.ceil(total / size));
  const page = Math.min(pageCount, Math.max(1, Math.floor(query.page) || 1));
  const start = (page - 1) * size;
  const shown = sortCatalogItems(found, sort).slice(start, start + size);
  return {
    items: shown,
    total,
    page,
    pageCount,
    rangeStart: total === 0 ? 0 : start + 1,
    rangeEnd: start + shown.length,
  };
}

/** All that a card says. A line break keeps a search from matching across two fields. */
const searchText = ({ title, description, category, tags = [], badge }: CatalogItem): string =>
  [title, description, category, badge, ...tags].filter(Boolean).join('\n').toLowerCase();

const collator = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true });

/** What an order compares, and whether the greatest comes first. */
const ORDERS: Readonly<
  Partial<
    Record<CatalogSortId, { of: (item: CatalogItem) => string | number | undefined; down?: true }>
  >
> = {
  'title-asc': { of: ({ title }) => title },
  'title-desc': { of: ({ title }) => title, down: true },
  newest: { of: timeOf, down: true },
  oldest: { of: timeOf },
  'price-asc': { of: ({ price }) => price },
  'price-desc': { of: ({ price }) => price, down: true },
  popular: { of: ({ popularity }) => popularity, down: true },
};

/** Items that are equal keep their order, and those that lack what is compared come last. */
export function sortCatalogItems(
  items: readonly CatalogItem[],
  sort: CatalogSortId,
): readonly CatalogItem[] {
  const order = ORDERS[sort];
  if (!order) return items;
  const direction = order.down ? -1 : 1;
  return items
    .map((item) => ({ item, key: order.of(item) }))
    .sort(({ key: a }, { key: b }) => {
      if (a === undefined || b === undefined)
        return Number(a === undefined) - Number(b === undefined);
      const difference =
        typeof a === 'number' && typeof b === 'number'
          ? a - b
          : collator.compare(String(a), String(b));
      return direction * difference;
    })
    .map(({ item }) => item);
}

/** The time of a date in words or in numbers, of seconds or milliseconds. */
function timeOf({ createdAt = '' }: CatalogItem): number | undefined {
  const number = Number(createdAt);
  // A year alone is a date in words.
  const isTimestamp = createdAt.trim() !== '' && number > 1e8;
  const time = isTimestamp ? number * (number < 1e11 ? 1000 : 1) : Date.parse(createdAt);
  return Number.isNaN(time) ? undefined : time;
}

/** The parameters with which an address is asked for the page of a query. */
export function catalogRequestParams(
  { params, queryKeys = {}, sortValues = {} }: Partial<CatalogSource>,
  { page, pageSize, search, category, sort }: CatalogQuery,
): Record<string, string> {
  const asked = {
    page: String(page),
    pageSize: String(pageSize),
    search: search.trim(),
    category,
    sort: Object.hasOwn(sortValues, sort) ? sortValues[sort] : sort,
  };
  const fixed = (params ?? []).map(({ key, value }) => [key.trim(), value]);
  const queried = Object.entries(asked).map(([name, value]) => [queryKeys[name]?.trim(), value]);
  return Object.fromEntries([
    ...fixed.filter(([name]) => name),
    ...queried.filter(([name, value]) => name && value),
  ]);
}

/** The items in what an address or a tool answers, and how many there are in all when it says so. */
export function catalogItemsFrom(
  answer: unknown,
  { itemsPath = '', totalPath, map, mode }: Partial<CatalogSource>,
): { readonly items: readonly CatalogItem[]; readonly total?: number | undefined } {
  const found = readPath(answer, itemsPath);
  // Without a path, the list may be the only one in the answer.
  const lists = isRecord(found) && !itemsPath ? Object.values(found).filter(Array.isArray) : [];
  const list: unknown = lists.length === 1 ? lists[0] : found;
  const records: readonly unknown[] = Array.isArray(list) ? list : [];
  return {
    items: records
      .slice(0, CATALOG_MAX_ITEMS)
      .map((record, index) => normalizeCatalogItem(record, map, index)),
    total: mode === 'server' && totalPath ? asNumber(readPath(answer, totalPath)) : undefined,
  };
}
