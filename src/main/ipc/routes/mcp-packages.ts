import * as channels from '#shared/channels/mcp-packages';

import { routesFor } from '../handle';

export const mcpPackagesRoutes = routesFor(channels, {});
