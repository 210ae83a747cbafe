import { messageOf } from '#shared/errors';
import type { OAuthConnectionStatus } from '#shared/records/integration';

import { recordAudit } from '../audit/audit';
import {
  apiIntegrationRepo,
  type StoredApiIntegration,
} from '../database/repos/api-integration-repo';
import { getAccessToken, renewAccessToken } from './oauth/access-token';
import { isSameClient, normalizeOAuthConfig, type OAuthConfigInput } from './oauth/client-config';
import { connectionStatus } from './oauth/connection-status';
import { connectionOf, dropTokens, endAttempt, forgetAllConnections } from './oauth/connections';
import { requestRevocation } from './oauth/provider-requests';
import { beginSignIn, finishSignIn, type StartedSignIn } from './oauth/sign-in';
import { storedConfigs, storedTokens } from './oauth/stored-connection';

/** The sign-in to connectors that the user grants in a browser. */
export const managedOAuthService = {
  getAccessToken,
  renewAccessToken,

  status(integrationId: string): OAuthConnectionStatus {
    requireIntegration(integrationId);
    return connectionStatus(integrationId);
  },

  /** Another client, or secrets for another address, means that the user has to connect again. */
  configure(integrationId: string, input: OAuthConfigInput): OAuthConnectionStatus {
    if (requireIntegration(integrationId).authType !== 'oauth2') {
      throw new Error(
        'Set the integration authentication type to Managed OAuth before configuring it.',
      );
    }
    const stored = storedConfigs.read(integrationId);
    const config = normalizeOAuthConfig(input, stored);
    const reconnectRequired = stored !== null && !isSameClient(stored, config);
    if (reconnectRequired) dropTokens(integrationId);
    storedConfigs.write(integrationId, config);
    connectionOf(integrationId).problem = undefined;
    recordAudit({
      action: 'OAuth Configuration Updated',
      source: 'managed-oauth',
      newValue: {
        integrationId,
        authorizationHost: new URL(config.authorizationUrl).hostname,
        tokenHost: new URL(config.tokenUrl).hostname,
        scopes: config.scopes,
        hasClientSecret: config.clientSecret !== null,
        reconnectRequired,
      },
    });
    return connectionStatus(integrationId);
  },

  /** Never fails: an installation goes on, and the user can enter the settings by hand. */
  configureFromConnector(integrationId: string, input: OAuthConfigInput): void {
    try {
      managedOAuthService.configure(integrationId, input);
    } catch (error) {
      recordAudit({
        action: 'OAuth Auto-configuration Skipped',
        source: 'managed-oauth',
        newValue: { integrationId, reason: messageOf(error) || 'Unknown error.' },
      });
    }
  },

  /** The browser has to open the address that this gives. */
  async begin(integrationId: string): Promise<StartedSignIn> {
    requireIntegration(integrationId);
    return beginSignIn(integrationId);
  },

  async handleCallback(callbackUrl: string): Promise<OAuthConnectionStatus> {
    return connectionStatus(await finishSignIn(callbackUrl));
  },

  /** Takes the user's grant back, at the provider too where that is possible. */
  async revoke(integrationId: string): Promise<OAuthConnectionStatus> {
    requireIntegration(integrationId);
    const connection = connectionOf(integrationId);
    endAttempt(connection, 'OAuth connection cancelled.');
    // It may bring other tokens, which then are the ones to revoke.
    await connection.refresh?.catch(() => {});
    const config = storedConfigs.read(integrationId);
    const tokens = storedTokens.read(integrationId);
    if (config?.revocationUrl && tokens) {
      await requestRevocation(config, config.revocationUrl, tokens);
    }
    dropTokens(integrationId);
    recordAudit({
      action: 'OAuth Revoked',
      source: 'managed-oauth',
      newValue: { integrationId, remoteRevocation: Boolean(config?.revocationUrl) },
    });
    return connectionStatus(integrationId);
  },

  /** The connector now calls another address, which must not get what the user granted to this one. */
  forgetSecrets(integrationId: string): void {
    dropTokens(integrationId);
    try {
      const config = storedConfigs.read(integrationId);
      if (config) storedConfigs.write(integrationId, { ...config, clientSecret: null });
    } catch {
      // Settings that nobody can read any more hold no secret for anybody.
      storedConfigs.remove(integrationId);
    }
  },

  removeIntegration(integrationId: string): void {
    dropTokens(integrationId);
    storedConfigs.remove(integrationId);
  },

  shutdown: forgetAllConnections,
};

function requireIntegration(integrationId: string): StoredApiIntegration {
  const integration = apiIntegrationRepo.get(integrationId);
  if (integration) return integration;
  throw new Error(`Integration not found: ${integrationId}`);
}
