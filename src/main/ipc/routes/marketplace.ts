import * as channels from '#shared/channels/marketplace';

import { routesFor } from '../handle';

export const marketplaceRoutes = routesFor(channels, {});
