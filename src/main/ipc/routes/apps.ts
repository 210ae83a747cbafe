/*
 * Serves the app library, its categories and the runs of apps, each from its own service. Saving
 * takes the whole app, while a category is changed by id and new name.
 */
import * as channels from '#shared/channels/apps';

import { appCategoryService } from '../../apps/app-category-service';
import { appService } from '../../apps/app-service';
import { appRuns } from '../../apps/runs/app-runs';
import { routesFor } from '../handle';

export const appsRoutes = routesFor(channels, {
  list: () => appService.list(),
  get: ({ id }) => appService.get(id),
  update: (app) => appService.save(app),
  delete: ({ id }) => appService.remove(id),
  duplicate: ({ id }) => appService.duplicate(id),
  run: (request) => appRuns.start(request),
  runs: ({ id, limit }) => appRuns.list(id, limit),
  runStats: () => appRuns.stats(),
  categoriesList: () => appCategoryService.list(),
  categoriesCreate: ({ name }) => appCategoryService.create(name),
  categoriesUpdate: ({ id, name }) => appCategoryService.rename(id, name),
  // Answers with the id it was given, since the service's own result is dropped; a throw in remove
  // skips the reply.
  categoriesDelete: ({ id }) => {
    appCategoryService.remove(id);
    return { id };
  },
});
