import * as channels from '#shared/channels/apps-authoring';

import { routesFor } from '../handle';

export const appsAuthoringRoutes = routesFor(channels, {});
