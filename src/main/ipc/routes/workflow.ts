import * as channels from '#shared/channels/workflow';

import { routesFor } from '../handle';

export const workflowRoutes = routesFor(channels, {});
