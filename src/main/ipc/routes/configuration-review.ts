import * as channels from '#shared/channels/configuration-review';

import { routesFor } from '../handle';

export const configurationReviewRoutes = routesFor(channels, {});
