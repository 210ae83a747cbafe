import * as channels from '#shared/channels/webhook-approvals';

import { routesFor } from '../handle';

export const webhookApprovalsRoutes = routesFor(channels, {});
