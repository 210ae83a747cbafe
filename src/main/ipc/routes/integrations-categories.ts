import * as channels from '#shared/channels/integrations-categories';

import { routesFor } from '../handle';

export const integrationsCategoriesRoutes = routesFor(channels, {});
