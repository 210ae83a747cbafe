import type { CatalogItem } from '#shared/forms/catalog/catalog-item';
import {
  catalogItemToTemplateInput,
  templateCollectionItems,
  templateCollections,
} from '#shared/forms/catalog/template-collections';

import { appTemplateRepo } from '../../database/repos/app-template-repo';

/** Templates as catalogs of designs. */
export const templateCollectionService = {
  items: (collection: string) => templateCollectionItems(appTemplateRepo.list(), collection),

  collections: () => templateCollections(appTemplateRepo.list()),

  /**
   * Stores the items that have a body as templates, and says how many. Their ids come from the
   * prefix and the items, so that the same set replaces itself. `mayStore` can leave some out.
   */
  install(
    collection: string,
    items: readonly CatalogItem[],
    idPrefix: string,
    mayStore: (templateId: string) => boolean = () => true,
  ): number {
    const templates = items.flatMap((item, index) =>
      item.body
        ? [catalogItemToTemplateInput(item, collection, index, `${idPrefix}-${item.id}`)]
        : [],
    );
    const stored = templates.filter(({ id }) => mayStore(id));
    for (const template of stored) appTemplateRepo.upsert(template);
    return stored.length;
  },
};
