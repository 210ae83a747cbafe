import * as channels from '#shared/channels/apps-fields';

import { routesFor } from '../handle';

export const appsFieldsRoutes = routesFor(channels, {});
