import * as channels from '#shared/channels/metrics';

import { routesFor } from '../handle';

export const metricsRoutes = routesFor(channels, {});
