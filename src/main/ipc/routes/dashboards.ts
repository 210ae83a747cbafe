import * as channels from '#shared/channels/dashboards';

import { routesFor } from '../handle';

export const dashboardsRoutes = routesFor(channels, {});
