import * as channels from '#shared/channels/workflow-promotion';

import { routesFor } from '../handle';

export const workflowPromotionRoutes = routesFor(channels, {});
