/*
 * Searches the form fields of an app for one that offers a given collection. A missing or empty
 * collection name answers false before any field is looked at.
 */
import { normalizeCatalogSource } from '#shared/forms/catalog/catalog-config';
import { sameCollection } from '#shared/forms/catalog/template-collections';
import type { AppDefinition } from '#shared/records/app';
import { isRecord } from '#shared/workflow/json-value';

/** Whether a field of the app, at any depth, lets people pick from the templates of a collection. */
export const offersCollection = (
  { formFields }: AppDefinition,
  collection: string | undefined,
): boolean => Boolean(collection) && anyFieldOffers(formFields, collection);

const anyFieldOffers = (fields: unknown, collection: string | undefined): boolean =>
  Array.isArray(fields) && fields.some((field) => fieldOffers(field, collection));

/**
 * Calls itself through anyFieldOffers for the lists under `itemFields` and `fields`. A list that
 * is no array holds no match, so the walk ends there.
 */
function fieldOffers(field: unknown, collection: string | undefined): boolean {
  if (!isRecord(field)) return false;
  const source = isRecord(field.catalog) ? field.catalog.source : undefined;
  return (
    (field.type === 'catalog' &&
      sameCollection(normalizeCatalogSource(source).collection, collection)) ||
    anyFieldOffers(field.itemFields, collection) ||
    anyFieldOffers(field.fields, collection)
  );
}
