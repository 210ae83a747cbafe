import {
  apiIntegrationStatusInput,
  connectorStatusFor,
  type ConnectorStatusView,
  connectorViewIsUsable,
} from '#shared/connectors/connector-status';
import { NonRetryableError } from '#shared/errors';
import type { OAuthConnectionStatus } from '#shared/records/integration';

import type { StoredApiIntegration } from '../database/repos/api-integration-repo';
import { refuseUnreadCredential } from './connector-credential';
import { managedOAuthService } from './managed-oauth-service';

/**
 * Fails with what the user has to do before the connector can be called. A call that brings its own
 * credential needs none of the connector's.
 */
export function assertApiIntegrationUsable(
  integration: StoredApiIntegration,
  runtimeAuth?: { readonly type?: string },
): void {
  const { name, enabled, authType, authValue } = integration;
  if (!enabled) {
    throw new NonRetryableError(
      `Connector "${name}" is disabled. Turn it on under Connectors → ${name}, then run again.`,
    );
  }
  if (runtimeAuth?.type && runtimeAuth.type !== 'inherit') return;

  const view = apiIntegrationStatus(integration);
  if (connectorViewIsUsable(view)) return;
  const lacksCredential =
    view.status === 'auth-required' && authType !== 'oauth2' && !authValue?.trim();
  if (lacksCredential) refuseUnreadCredential(integration);
  const reason = lacksCredential ? 'has no credential configured' : `is not ready (${view.label})`;
  throw new NonRetryableError(
    `Connector "${name}" ${reason}. ${view.detail} Open Connectors → ${name} to fix it, then run again.`
      .replace(/\s+/g, ' ')
      .trim(),
  );
}

/** Whether the connector can be used right now. */
export const apiIntegrationStatus = (integration: StoredApiIntegration): ConnectorStatusView =>
  connectorStatusFor(apiIntegrationStatusInput(integration, signInOf(integration)));

function signInOf({ id, authType }: StoredApiIntegration): OAuthConnectionStatus | null {
  if (authType !== 'oauth2') return null;
  try {
    return managedOAuthService.status(id);
  } catch {
    // What cannot be read blocks nothing: the call itself will tell.
    return null;
  }
}
