import * as channels from '#shared/channels/backup';

import { routesFor } from '../handle';

export const backupRoutes = routesFor(channels, {});
