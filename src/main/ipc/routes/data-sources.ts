import * as channels from '#shared/channels/data-sources';

import { routesFor } from '../handle';

export const dataSourcesRoutes = routesFor(channels, {});
