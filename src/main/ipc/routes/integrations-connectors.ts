import * as channels from '#shared/channels/integrations-connectors';

import { routesFor } from '../handle';

export const integrationsConnectorsRoutes = routesFor(channels, {});
