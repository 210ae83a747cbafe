/*
 * Relays marketplace browsing, publishing and installing to marketplaceService. Publication and
 * source lock lookups name a local resource by both its id and its type.
 */
import * as channels from '#shared/channels/marketplace';

import { marketplaceService } from '../../marketplace/marketplace-service';
import { appInfo } from '../app-info';
import { routesFor } from '../handle';

export const marketplaceRoutes = routesFor(channels, {
  items: (query) => marketplaceService.items(query),
  categories: () => marketplaceService.categories(),
  submit: (item) => marketplaceService.submit(item),
  republish: (release) => marketplaceService.republish(release),
  publicationInfo: ({ resourceId, type }) => marketplaceService.publicationInfo(resourceId, type),
  sourceLockInfo: ({ resourceId, type }) => marketplaceService.sourceLockInfo(resourceId, type),
  // The running app's version is added here rather than taken from the window's request.
  install: ({ itemId }) => marketplaceService.install(itemId, appInfo().version),
});
