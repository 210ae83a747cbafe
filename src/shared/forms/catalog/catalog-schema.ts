/*
 * Sets the shape and the size limits of a catalog's saved settings, its source and the items it
 * holds itself. Parsing a configuration first passes its source through the legacy upgrade, then
 * checks the result against the current source schema, so only the present source types come out.
 * The item schema also gives the rest of the code its item type by inference. The schemas only
 * accept or refuse values, without filling in defaults or clamping numbers.
 */
import { z } from 'zod';

import {
  CATALOG_MAX_ITEMS,
  CATALOG_MAX_PAGE_SIZE,
  CATALOG_SORT_IDS,
} from '#shared/forms/catalog/catalog-limits';

/**
 * Optional means that the key may be absent or undefined; null is refused, and an empty text
 * passes.
 */
const text = (most: number) => z.string().max(most).optional();
const texts = (longestKey: number, longestValue: number) =>
  z.record(z.string().max(longestKey), z.string().max(longestValue)).optional();

/**
 * `id` and `title` are the only fields an item must have, and neither may be empty. Changing a
 * field here changes the inferred `CatalogItem`, and so what normalizing a record has to return.
 */
export const catalogItemSchema = z.object({
  id: z.string().min(1).max(200),
  title: z.string().min(1).max(300),
  description: text(2000),
  category: text(120),
  tags: z.array(z.string().max(60)).max(50).optional(),
  image: text(4000),
  badge: text(60),
  price: z.number().optional(),
  currency: text(10),
  createdAt: text(60),
  popularity: z.number().optional(),
  body: text(200_000),
  bodyFormat: z.enum(['html', 'markdown', 'text']).optional(),
  meta: z.record(z.string().max(120), z.unknown()).optional(),
});

/**
 * Pairs are kept as a list, so keys may be blank or repeated here. For `params`, the request
 * builder drops blank keys and lets the last of equal ones win.
 */
export const catalogPairSchema = z.object({
  key: z.string().max(200),
  value: z.string().max(4000),
});

/**
 * Only `type` is required, and nothing here ties the other fields to it: a source of type `url`
 * parses without a `url`.
 */
const currentCatalogSourceSchema = z.object({
  type: z.enum(['inline', 'url', 'connector', 'templates']),
  items: z.array(catalogItemSchema).max(CATALOG_MAX_ITEMS).optional(),
  collection: text(120),
  connectorId: text(200),
  connectorName: text(200),
  toolName: text(200),
  arguments: texts(120, 10_000),
  url: text(4000),
  method: z.enum(['GET', 'POST']).optional(),
  headers: z.array(catalogPairSchema).max(50).optional(),
  params: z.array(catalogPairSchema).max(50).optional(),
  itemsPath: text(200),
  totalPath: text(200),
  map: texts(40, 200),
  mode: z.enum(['client', 'server']).optional(),
  queryKeys: texts(40, 120),
  sortValues: texts(40, 120),
});

/** Catalogs were once records of their own; a source that names one reads as a collection. */
export function upgradeLegacyCatalogSource(source: unknown): unknown {
  // `Object` turns null and undefined into an empty object, so reading `type` can't throw. Such a
  // source is then returned as it came, for the schema to refuse.
  const fields: Readonly<Record<string, unknown>> = Object(source);
  if (fields['type'] !== 'catalog') return source;
  // `catalogName` stands in only when `collection` is undefined. `{ type: 'catalog', catalogName:
  // 'Doors' }` becomes `{ type: 'templates', collection: 'Doors' }`, and the id is dropped.
  const { catalogId: _id, catalogName, collection = catalogName, ...rest } = fields;
  // `rest` still holds the old `type`, so the new one has to come after the spread.
  return { ...rest, type: 'templates', collection };
}

/**
 * Shared by the chosen size and the sizes on offer, so both keep to whole numbers from 1 to 96.
 */
const pageSizeSchema = z.int().min(1).max(CATALOG_MAX_PAGE_SIZE);

/** The settings of a field from which the user picks one item of a catalog. */
export const catalogConfigSchema = z.object({
  source: z.preprocess(upgradeLegacyCatalogSource, currentCatalogSourceSchema),
  layout: z.enum(['grid', 'list']),
  columns: z.literal([2, 3, 4]),
  pageSize: pageSizeSchema,
  pageSizeOptions: z.array(pageSizeSchema).max(10),
  sortOptions: z.array(z.enum(CATALOG_SORT_IDS)).max(CATALOG_SORT_IDS.length),
  defaultSort: z.enum(CATALOG_SORT_IDS),
  searchable: z.boolean(),
  showCategories: z.boolean(),
  showTags: z.boolean(),
  defaultItemId: text(200),
  preview: z.object({
    mode: z.enum(['none', 'html', 'markdown', 'text', 'image']),
    title: text(200),
    height: z.int().min(120).max(1400).optional(),
  }),
  selectLabel: text(60),
  emptyMessage: text(400),
});
