import * as channels from '#shared/channels/workflow-debug';

import { routesFor } from '../handle';

export const workflowDebugRoutes = routesFor(channels, {});
