import * as channels from '#shared/channels/human-work';

import { routesFor } from '../handle';

export const humanWorkRoutes = routesFor(channels, {});
