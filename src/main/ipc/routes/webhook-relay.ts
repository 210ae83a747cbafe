import * as channels from '#shared/channels/webhook-relay';

import { routesFor } from '../handle';

export const webhookRelayRoutes = routesFor(channels, {});
