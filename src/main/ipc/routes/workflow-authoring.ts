import * as channels from '#shared/channels/workflow-authoring';

import { routesFor } from '../handle';

export const workflowAuthoringRoutes = routesFor(channels, {});
