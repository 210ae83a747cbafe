import * as channels from '#shared/channels/apps-forms';

import { routesFor } from '../handle';

export const appsFormsRoutes = routesFor(channels, {});
