import * as channels from '#shared/channels/support';

import { routesFor } from '../handle';

export const supportRoutes = routesFor(channels, {});
