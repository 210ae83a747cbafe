import * as channels from '#shared/channels/apps';

import { routesFor } from '../handle';

export const appsRoutes = routesFor(channels, {});
