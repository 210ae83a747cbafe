import type { CatalogItem } from '#shared/forms/catalog/catalog-item';
import { isCatalogSelection } from '#shared/forms/catalog/catalog-item';
import { renderCatalogBody } from '#shared/forms/catalog/body-template';
import type { FormValues } from '#shared/forms/form-values';

type Taken =
  'id' | 'title' | 'category' | 'tags' | 'image' | 'price' | 'currency' | 'body' | 'meta';

/** The answer of a catalog field: the item as it was when somebody picked it. */
export interface CatalogSelection extends Partial<Pick<CatalogItem, Taken>> {
  readonly id: string;
  readonly format?: CatalogItem['bodyFormat'];
  /** The body, filled with the other answers of the form. */
  readonly rendered?: string;
}

export const selectionIn = (value: unknown): CatalogSelection | undefined =>
  isCatalogSelection(value) ? value : undefined;

/** For an item that the catalog no longer has. */
export const itemOf = ({ format, title, ...item }: CatalogSelection): CatalogItem => ({
  ...item,
  title: title ?? item.id,
  bodyFormat: format,
});

export const selectionOf = (item: CatalogItem, scope: Readonly<FormValues>): CatalogSelection => ({
  id: item.id,
  title: item.title,
  category: item.category,
  tags: item.tags,
  image: item.image,
  price: item.price,
  currency: item.currency,
  body: item.body,
  format: item.bodyFormat,
  rendered: renderedBody(item, scope),
  meta: item.meta,
});

/** A body whose loops would never end says so in its place. */
function renderedBody(item: CatalogItem, scope: Readonly<FormValues>): string {
  try {
    return renderCatalogBody(item.body, scope, item);
  } catch (error) {
    return error instanceof Error ? error.message : '';
  }
}

/**
 * The answers that a body can name. Its own field is not among them, nor what other bodies have made
 * of these answers: each would change the other for ever.
 */
export const renderScope = (values: Readonly<FormValues>, ownKey: string): FormValues =>
  Object.fromEntries(
    Object.entries(values)
      .filter(([key]) => key !== ownKey)
      .map(([key, value]) => [key, withoutRendered(value)]),
  );

function withoutRendered(value: unknown): unknown {
  const selection = selectionIn(value);
  if (!selection) return value;
  return { ...selection, rendered: undefined };
}
