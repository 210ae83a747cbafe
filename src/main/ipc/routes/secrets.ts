import * as channels from '#shared/channels/secrets';

import { routesFor } from '../handle';

export const secretsRoutes = routesFor(channels, {});
