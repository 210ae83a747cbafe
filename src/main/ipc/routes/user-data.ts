/*
 * Summarises the stored user data and clears the categories named in the request.
 */
import * as channels from '#shared/channels/user-data';

import { dataClearingService } from '../../data/data-clearing-service';
import { routesFor } from '../handle';

export const userDataRoutes = routesFor(channels, {
  summary: () => dataClearingService.summary(),
  clear: ({ categories }) => dataClearingService.clear(categories),
});
