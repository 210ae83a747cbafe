import * as channels from '#shared/channels/workflow-sharing';

import { routesFor } from '../handle';

export const workflowSharingRoutes = routesFor(channels, {});
