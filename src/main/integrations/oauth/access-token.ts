import { messageOf } from '#shared/errors';

import { recordAudit } from '../../audit/audit';
import { type Connection, connectionOf, isCurrent } from './connections';
import { buildRefreshBody, type OAuthClientConfig, type OAuthTokenSet } from './protocol';
import { ProviderRefusal, requestTokens } from './provider-requests';
import { storedConfigs, storedTokens } from './stored-connection';

/** A token must outlive the request that it is asked for. */
const REFRESH_MARGIN_MS = 60_000;

export const NOT_CONNECTED =
  'OAuth is not connected for this integration. Connect it from Integrations first.';

export function requireConfig(integrationId: string): OAuthClientConfig {
  const config = storedConfigs.read(integrationId);
  if (config) return config;
  throw new Error('Configure OAuth for this integration before connecting.');
}

/** A token that is still good, after a refresh when it needs one. */
export async function getAccessToken(integrationId: string): Promise<string> {
  const config = requireConfig(integrationId);
  const tokens = storedTokens.read(integrationId);
  if (!tokens) throw new Error(NOT_CONNECTED);
  const { accessToken, refreshToken, expiresAt } = tokens;
  if (!expiresAt || Date.parse(expiresAt) - Date.now() > REFRESH_MARGIN_MS) return accessToken;

  const connection = connectionOf(integrationId);
  if (!refreshToken) {
    connection.problem = {
      message: 'OAuth access expired and no refresh token is available. Reconnect the integration.',
      isRefusal: true,
    };
    throw new Error('OAuth access expired. Reconnect this integration.');
  }
  // A refresh token is often good for one use: everybody waits for the same request.
  connection.refresh ??= refresh(integrationId, connection, config, { ...tokens, refreshToken });
  return connection.refresh;
}

/**
 * Asks for another token after a service has refused the one that it gave, and never said until when
 * that one is good. False where there is no way to another.
 */
export async function renewAccessToken(integrationId: string): Promise<boolean> {
  const tokens = storedTokens.read(integrationId);
  if (!tokens?.refreshToken || tokens.expiresAt) return false;
  const connection = connectionOf(integrationId);
  connection.refresh ??= refresh(integrationId, connection, requireConfig(integrationId), {
    ...tokens,
    refreshToken: tokens.refreshToken,
  });
  await connection.refresh;
  return true;
}

async function refresh(
  integrationId: string,
  connection: Connection,
  config: OAuthClientConfig,
  previous: OAuthTokenSet & { readonly refreshToken: string },
): Promise<string> {
  try {
    const answer = await requestTokens(config, buildRefreshBody(config, previous.refreshToken));
    if (!isCurrent(integrationId, connection)) throw new Error(NOT_CONNECTED);
    const scopes = [answer.scopes, previous.scopes].find(({ length }) => length > 0);
    const tokens: OAuthTokenSet = {
      ...answer,
      refreshToken: answer.refreshToken ?? previous.refreshToken,
      scopes: scopes ?? config.scopes,
    };
    storedTokens.write(integrationId, tokens);
    connection.problem = undefined;
    recordAudit({
      action: 'OAuth Token Refreshed',
      source: 'managed-oauth',
      newValue: { integrationId, expiresAt: tokens.expiresAt, scopes: tokens.scopes },
    });
    return tokens.accessToken;
  } catch (error) {
    const message = messageOf(error) || 'OAuth token refresh failed.';
    connection.problem = { message, isRefusal: error instanceof ProviderRefusal };
    throw error;
  } finally {
    connection.refresh = undefined;
  }
}
