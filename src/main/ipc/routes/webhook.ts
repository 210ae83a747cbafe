import * as channels from '#shared/channels/webhook';

import { routesFor } from '../handle';

export const webhookRoutes = routesFor(channels, {});
