import * as channels from '#shared/channels/lang';

import { routesFor } from '../handle';

export const langRoutes = routesFor(channels, {});
