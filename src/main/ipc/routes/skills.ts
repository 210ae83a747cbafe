import * as channels from '#shared/channels/skills';

import { routesFor } from '../handle';

export const skillsRoutes = routesFor(channels, {});
