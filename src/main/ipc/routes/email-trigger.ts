import * as channels from '#shared/channels/email-trigger';

import { routesFor } from '../handle';

export const emailTriggerRoutes = routesFor(channels, {});
