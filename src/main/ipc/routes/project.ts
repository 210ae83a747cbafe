import * as channels from '#shared/channels/project';

import { routesFor } from '../handle';

export const projectRoutes = routesFor(channels, {});
