/*
 * Lets the window list the integrations and ask for the OAuth status of one of them by its `id`.
 * Both handlers only read their service's answer and pass it on.
 */
import { IPC } from '#shared/channels';

import { apiIntegrationService } from '../../integrations/api-integration-service';
import { managedOAuthService } from '../../integrations/managed-oauth-service';
import { handle } from '../handle';

/** Imported APIs, and the sign-in to them. */
export function registerIntegrationRoutes(): void {
  handle(IPC.integrations.list, () => apiIntegrationService.listForRenderer());
  handle(IPC.integrations.oauthStatus, ({ id }) => managedOAuthService.status(id));
}
