import * as channels from '#shared/channels/project-specs';

import { routesFor } from '../handle';

export const projectSpecsRoutes = routesFor(channels, {});
