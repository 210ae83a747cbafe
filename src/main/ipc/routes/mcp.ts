import * as channels from '#shared/channels/mcp';

import { routesFor } from '../handle';

export const mcpRoutes = routesFor(channels, {});
