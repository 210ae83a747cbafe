import * as channels from '#shared/channels/logs';

import { routesFor } from '../handle';

export const logsRoutes = routesFor(channels, {});
