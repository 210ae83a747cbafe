import * as channels from '#shared/channels/connectors';

import { routesFor } from '../handle';

export const connectorsRoutes = routesFor(channels, {});
