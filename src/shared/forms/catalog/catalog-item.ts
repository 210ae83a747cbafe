import type { z } from 'zod';

import { recordFieldValue } from '#shared/dashboards/record-value';
import type { catalogItemSchema } from '#shared/forms/catalog/catalog-schema';
import { asNumber, asText, readPath } from '#shared/forms/catalog/read-value';
import { isRecord, recordOf } from '#shared/workflow/json-value';

/** What a catalog offers for choice. `meta` is the record that it was read from. */
export type CatalogItem = z.infer<typeof catalogItemSchema>;

/** The names under which records hold the fields of an item, the first found winning. */
const NAMES = {
  id: ['id', '_id', 'slug', 'key', 'uuid'],
  title: ['title', 'name', 'label', 'heading'],
  description: ['description', 'summary', 'subtitle', 'excerpt'],
  category: ['category', 'group', 'type', 'collection'],
  tags: ['tags', 'keywords', 'labels'],
  image: ['image', 'thumbnail', 'thumb', 'preview', 'imageUrl', 'icon'],
  badge: ['badge', 'tagline', 'status'],
  price: ['price', 'amount', 'cost'],
  currency: ['currency'],
  createdAt: ['createdAt', 'created_at', 'publishedAt', 'date'],
  popularity: ['popularity', 'downloads', 'installs', 'rating', 'sales'],
  body: ['body', 'content', 'html', 'template', 'markup'],
  bodyFormat: ['bodyFormat', 'format'],
} as const;

/** The fields that a source can map to paths of its records. */
export const CATALOG_ITEM_FIELDS: readonly string[] = Object.keys(NAMES);

const BODY_FORMATS = ['html', 'markdown', 'text'] as const;

/** Reads a record as an item. `map` names paths to look at first, `index` is the record's place. */
export function normalizeCatalogItem(
  raw: unknown,
  map: Readonly<Record<string, string>> | undefined,
  index: number,
): CatalogItem {
  const record = recordOf(raw);
  const found = (field: keyof typeof NAMES) => {
    const path = map && Object.hasOwn(map, field) ? map[field] : undefined;
    const mapped = typeof path === 'string' && path.trim() ? readPath(record, path) : undefined;
    if (mapped !== undefined) return mapped;
    for (const name of NAMES[field]) {
      const value = recordFieldValue(record, name);
      if (value != null) return value;
    }
    return undefined;
  };
  const text = (field: keyof typeof NAMES) => asText(found(field)) || undefined;

  const id = text('id') ?? `item-${index + 1}`;
  const format = text('bodyFormat')?.toLowerCase();
  return {
    id,
    title: text('title') ?? id,
    description: text('description'),
    category: text('category'),
    tags: tagsOf(found('tags')),
    image: text('image'),
    badge: text('badge'),
    price: asNumber(found('price')),
    currency: text('currency'),
    createdAt: text('createdAt'),
    popularity: asNumber(found('popularity')),
    body: text('body'),
    bodyFormat: BODY_FORMATS.find((known) => known === format),
    meta: record,
  };
}

function tagsOf(value: unknown): string[] | undefined {
  if (Array.isArray(value)) return value.map(asText).filter(Boolean);
  if (typeof value !== 'string') return undefined;
  return value
    .split(',')
    .map((tag) => tag.trim())
    .filter(Boolean);
}

/** Whether the value of a field is an item that somebody picked. */
export const isCatalogSelection = (value: unknown): value is { readonly id: string } =>
  isRecord(value) && typeof value.id === 'string' && value.id !== '';
