import * as channels from '#shared/channels/project-generation';

import { routesFor } from '../handle';

export const projectGenerationRoutes = routesFor(channels, {});
