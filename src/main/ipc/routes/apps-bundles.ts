import * as channels from '#shared/channels/apps-bundles';

import { routesFor } from '../handle';

export const appsBundlesRoutes = routesFor(channels, {});
