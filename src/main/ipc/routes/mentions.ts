import * as channels from '#shared/channels/mentions';

import { routesFor } from '../handle';

export const mentionsRoutes = routesFor(channels, {});
