/*
 * Relays the window's OAuth requests for an integration to managedOAuthService. Beginning a
 * sign-in takes a second step here: once the service has started the flow, its authorization page
 * is opened in the browser.
 */
import * as channels from '#shared/channels/integrations-oauth';

import { managedOAuthService } from '../../integrations/managed-oauth-service';
import { openTrustedExternalUrl } from '../../window/external-address';
import { routesFor } from '../handle';

export const integrationsOauthRoutes = routesFor(channels, {
  oauthConfigure: ({ integrationId, config }) =>
    managedOAuthService.configure(integrationId, config),
  oauthStatus: ({ id }) => managedOAuthService.status(id),
  async oauthBegin({ id }) {
    const started = await managedOAuthService.begin(id);
    const browserOpened = await openTrustedExternalUrl(started.authorizationUrl);
    // browserOpened travels beside the authorizationUrl, so the caller can tell whether the page
    // was opened.
    return { ...started, browserOpened };
  },
  oauthRevoke: ({ id }) => managedOAuthService.revoke(id),
});
