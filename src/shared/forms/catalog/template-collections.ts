/*
 * Translates between app templates and catalog items, in both directions. Templates belong to a
 * collection through the name in their presentation, and every comparison of names goes through
 * one folded key, so listing a collection and counting collections agree on what belongs together.
 * Reading takes enabled templates only. Writing turns an item back into template input and stores
 * its place as the sort order, which reading later sorts by.
 */
import type { CatalogItem } from '#shared/forms/catalog/catalog-item';
import type { AppTemplateContent, AppTemplateDefinition } from '#shared/records/app';
import {
  normalizeTemplatePresentation,
  type TemplatePresentation,
} from '#shared/records/template-presentation';

/** Templates whose presentation names a collection, offered as the items of a catalog. */

const TEMPLATE_COLLECTION_MAX_ITEMS = 500;

export interface TemplateCollection {
  /**
   * Trimmed, but in the letter case of the first enabled template found.
   */
  readonly name: string;
  /** Of its enabled templates. */
  readonly count: number;
}

/**
 * A missing name and a blank one both give the empty key, which callers treat as no collection.
 */
const keyOf = (collection: string | undefined): string => (collection ?? '').trim().toLowerCase();

/** Names that differ in letter case only are one collection. No name is none. */
export const sameCollection = (a: string | undefined, b: string | undefined): boolean =>
  keyOf(a) !== '' && keyOf(a) === keyOf(b);

/**
 * A blank `collection` matches nothing and gives an empty list.
 */
export function templateCollectionItems(
  templates: readonly AppTemplateDefinition[],
  collection: string,
): CatalogItem[] {
  // Templates without a sort order go last. Two of them must be compared by name, since Infinity
  // minus Infinity is NaN; hence the test for equality before the subtraction.
  const place = ({ presentation }: AppTemplateDefinition) => presentation?.sortOrder ?? Infinity;
  // `filter` makes a new array, so sorting leaves the caller's list alone. The cut to 500 comes
  // after sorting, so what falls away is the end of the order.
  return templates
    .filter(
      ({ enabled, presentation }) =>
        enabled && sameCollection(presentation?.collection, collection),
    )
    .sort((a, b) => (place(a) === place(b) ? a.name.localeCompare(b.name) : place(a) - place(b)))
    .slice(0, TEMPLATE_COLLECTION_MAX_ITEMS)
    .map(templateToCatalogItem);
}

/** All collections with enabled templates, each spelled as its first template spells it. */
export function templateCollections(
  templates: readonly AppTemplateDefinition[],
): TemplateCollection[] {
  // ' Doors ' followed by 'doors' gives one entry, named 'Doors' with a count of 2.
  const found = new Map<string, TemplateCollection>();
  for (const { enabled, presentation } of templates) {
    const key = keyOf(presentation?.collection);
    if (!enabled || !key) continue;
    const { name, count } = found.get(key) ?? {
      name: presentation?.collection?.trim() ?? '',
      count: 0,
    };
    // Setting an existing key replaces the entry with a new object, as `count` is readonly.
    found.set(key, { name, count: count + 1 });
  }
  return [...found.values()].sort((a, b) => a.name.localeCompare(b.name));
}

function templateToCatalogItem({
  id,
  name,
  description,
  template,
  presentation = {},
  createdAt,
}: AppTemplateDefinition): CatalogItem {
  const { category, tags, badge, thumbnail, popularity } = presentation;
  // Any format other than html or text is offered as markdown.
  const { format, content } = template;
  return {
    id,
    title: name,
    description: description || undefined,
    category,
    tags: tags && [...tags],
    badge,
    image: thumbnail,
    popularity,
    createdAt,
    body: content,
    bodyFormat: format === 'html' || format === 'text' ? format : 'markdown',
  };
}

/** What is stored of an item that becomes a template. */
export interface CollectionTemplate {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  /**
   * Always on, so a stored template shows up in its collection without a further step.
   */
  readonly enabled: true;
  readonly template: AppTemplateContent;
  readonly presentation: TemplatePresentation | undefined;
}

/** `index` is the place of the template within its collection. */
export function catalogItemToTemplateInput(
  item: CatalogItem,
  collection: string,
  index: number,
  id: string,
): CollectionTemplate {
  // Stored templates need a description and content, so missing ones become empty texts. The
  // default format matches the fallback used when reading.
  const { title, description = '', body = '', bodyFormat = 'markdown' } = item;
  const { category, tags, badge, image, popularity } = item;
  // `image` goes back to `thumbnail`, the reverse of `templateToCatalogItem`. Price, currency,
  // creation date and `meta` are not carried over.
  return {
    id,
    name: title,
    description,
    enabled: true,
    template: { format: bodyFormat, content: body },
    presentation: normalizeTemplatePresentation({
      collection,
      category,
      tags,
      badge,
      thumbnail: image,
      popularity,
      sortOrder: index,
    }),
  };
}
