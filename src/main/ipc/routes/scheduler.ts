import * as channels from '#shared/channels/scheduler';

import { routesFor } from '../handle';

export const schedulerRoutes = routesFor(channels, {});
