import * as channels from '#shared/channels/project-toolchain';

import { routesFor } from '../handle';

export const projectToolchainRoutes = routesFor(channels, {});
