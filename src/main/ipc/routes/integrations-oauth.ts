import * as channels from '#shared/channels/integrations-oauth';

import { managedOAuthService } from '../../integrations/managed-oauth-service';
import { routesFor } from '../handle';

export const integrationsOauthRoutes = routesFor(channels, {
  oauthStatus: ({ id }) => managedOAuthService.status(id),
});
