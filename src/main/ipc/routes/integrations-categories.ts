/*
 * Manages connector categories, including which one is the default, through a single service.
 */
import * as channels from '#shared/channels/integrations-categories';

import { connectorCategoryService } from '../../integrations/records/connector-category-service';
import { routesFor } from '../handle';

export const integrationsCategoriesRoutes = routesFor(channels, {
  categoriesList: () => connectorCategoryService.list(),
  categoriesCreate: ({ name }) => connectorCategoryService.create(name),
  categoriesUpdate: ({ id, name }) => connectorCategoryService.update(id, name),
  // Replies with a fixed ok after removal, unlike the app categories, which give back the id;
  // callers cannot treat the two replies alike.
  categoriesDelete({ id }) {
    connectorCategoryService.remove(id);
    return { ok: true };
  },
  categoriesMakeDefault: ({ id }) => connectorCategoryService.makeDefault(id),
});
