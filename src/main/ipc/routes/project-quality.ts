import * as channels from '#shared/channels/project-quality';

import { routesFor } from '../handle';

export const projectQualityRoutes = routesFor(channels, {});
