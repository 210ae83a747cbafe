import * as channels from '#shared/channels/mcp-server';

import { routesFor } from '../handle';

export const mcpServerRoutes = routesFor(channels, {});
