import * as channels from '#shared/channels/analytics';

import { routesFor } from '../handle';

export const analyticsRoutes = routesFor(channels, {});
