/*
 * Searches and replaces through the git search service; whatever is not id, query or replacement
 * travels on as the options.
 */
import * as channels from '#shared/channels/task-search';

import { gitSearchService } from '../../workspaces/git/git-search-service';
import { routesFor } from '../handle';

export const taskSearchRoutes = routesFor(channels, {
  search: ({ id, query, ...options }) => gitSearchService.search(id, query, options),
  replaceAll: ({ id, query, replacement, ...options }) =>
    gitSearchService.replaceAll(id, query, replacement, options),
});
