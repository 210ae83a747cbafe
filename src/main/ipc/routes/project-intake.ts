import * as channels from '#shared/channels/project-intake';

import { routesFor } from '../handle';

export const projectIntakeRoutes = routesFor(channels, {});
