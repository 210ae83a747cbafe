/*
 * Moves whole apps in and out as bundles and fetches an app's payload from the marketplace by id.
 * Import takes no input from the caller.
 */
import * as channels from '#shared/channels/apps-bundles';

import { appBundleService } from '../../apps/bundles/app-bundle-service';
import { marketplaceService } from '../../marketplace/marketplace-service';
import { routesFor } from '../handle';

export const appsBundlesRoutes = routesFor(channels, {
  exportBundle: ({ id }) => appBundleService.exportBundle(id),
  importBundle: () => appBundleService.importBundle(),
  marketplaceBundle: ({ id }) => marketplaceService.appPayload(id),
});
