import * as channels from '#shared/channels/assistant';

import { routesFor } from '../handle';

export const assistantRoutes = routesFor(channels, {});
