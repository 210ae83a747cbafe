import * as channels from '#shared/channels/apps-templates';

import { routesFor } from '../handle';

export const appsTemplatesRoutes = routesFor(channels, {});
