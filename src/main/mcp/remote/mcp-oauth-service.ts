/*
 * Gets, keeps, renews and revokes the OAuth tokens for remote MCP servers, with one stored grant
 * for each server id. A sign-in starts with the discovery of the provider and an open attempt; the
 * browser's callback then trades its code for tokens and writes the grant, from which access
 * tokens are served and refreshed. Attempts, running refreshes and the last problem live in a
 * connection object in memory, apart from the stored grant. Both ways to new tokens check after
 * their request that this connection is still the current one, so a sign-in given up meanwhile
 * writes nothing.
 */
import { messageOf } from '#shared/errors';
import type { McpOAuthStatus, McpServerConfig } from '#shared/records/mcp-server';

import { recordAudit } from '../../audit/audit';
import { openAttempt } from '../../integrations/oauth/attempts';
import {
  type Connection,
  connectionOf,
  endAttempt,
  forgetConnection,
  isCurrent,
  replaceConnection,
} from '../../integrations/oauth/connections';
import {
  buildAuthorizationCodeBody,
  buildAuthorizationUrl,
  buildRefreshBody,
  normalizeOAuthScopes,
  type OAuthTokenSet,
} from '../../integrations/oauth/protocol';
import {
  errorCode,
  postToProvider,
  ProviderRefusal,
  requestTokens,
} from '../../integrations/oauth/provider-requests';
import { encryptedRecords } from '../../integrations/oauth/stored-connection';
import { assertMcpOAuthResource, discoverProvider, type OAuthProvider } from './oauth-provider';
import { validateRemoteMcpUrl } from './remote-endpoint';

/** What the user granted for one server. */
interface McpOAuthGrant {
  /**
   * Checked against the server's endpoint on each use of the grant, so a grant does not follow the
   * server to a different origin.
   */
  readonly resource: string;
  /** Always empty: older versions read the field. */
  readonly authorizationEndpoint: '';
  /**
   * Kept from the sign-in, so that a refresh needs no new discovery.
   */
  readonly tokenEndpoint: string;
  readonly revocationEndpoint: string | null;
  /**
   * The ID that the tokens were issued to. Refresh and revocation use this one, not the ID in the
   * server's present settings.
   */
  readonly clientId: string;
  /**
   * What was asked for. What was granted is in the tokens and may differ.
   */
  readonly requestedScopes: readonly string[];
  readonly tokens: OAuthTokenSet;
}

export interface StartedMcpSignIn {
  /** For the user's browser. */
  readonly authorizationUrl: string;
  readonly expiresAt: string;
}

const CALLBACK_PAGE = {
  path: '/mcp/oauth/callback',
  title: 'MCP connected',
  message: 'Orvane securely connected this MCP server. You can close this window.',
};

/** A token must outlive the request that it is asked for. */
const REFRESH_SKEW_MS = 60_000;

const EXPIRED = 'MCP OAuth access expired. Reconnect this server.';
const CANCELLED = 'The sign-in was cancelled. Start the connection again.';

const grants = encryptedRecords<McpOAuthGrant>('mcp.oauth.v1.');

/** Signs the user in to remote servers through the browser. */
export const mcpOAuthService = {
  // Works from local state alone and sends nothing. The order matters: a running attempt hides an
  // earlier problem, and a problem hides the stored grant, which may still be there.
  status(server: McpServerConfig): McpOAuthStatus {
    const none = { grantedScopes: [], missingScopes: [], expiresAt: null, error: null };
    if (server.transport !== 'streamable-http' || !server.oauthClientId) {
      return { ...none, authorization: 'not-required' };
    }
    const missing = { ...none, missingScopes: server.oauthScopes };
    const { attempt, problem } = connectionOf(server.id);
    if (attempt) return { ...missing, authorization: 'connecting' };
    if (problem) return { ...missing, authorization: 'error', error: problem.message };
    try {
      const grant = readGrant(server);
      if (!grant) return { ...missing, authorization: 'disconnected' };
      const { scopes, expiresAt, refreshToken } = grant.tokens;
      // A refresh token keeps the connection alive: an access token that ended a minute ago counts
      // as connected with one and as expired without.
      const isOver = expiresAt !== null && Date.parse(expiresAt) <= Date.now() && !refreshToken;
      return {
        authorization: isOver ? 'expired' : 'connected',
        grantedScopes: scopes,
        missingScopes: server.oauthScopes.filter((scope) => !scopes.includes(scope)),
        expiresAt,
        error: null,
      };
    } catch (error) {
      // A grant that cannot be read or belongs to another resource becomes a status with its
      // message, so listing the servers does not fail over one of them.
      return { ...missing, authorization: 'error', error: messageOf(error) };
    }
  },

  /** The browser has to open the address that this gives. */
  async begin(server: McpServerConfig): Promise<StartedMcpSignIn> {
    if (server.transport !== 'streamable-http' || !server.endpointUrl) {
      throw new Error('Remote MCP OAuth requires a Streamable HTTP endpoint.');
    }
    if (!server.oauthClientId?.trim()) {
      throw new Error('Configure the OAuth client ID before connecting this MCP server.');
    }
    // There is no secret to send. The verifier of the attempt takes part in the exchange of the
    // code instead.
    const client = { clientId: server.oauthClientId.trim(), clientSecret: null };
    // Discovery comes before the attempt is opened, so a provider that cannot be found leaves no
    // listener waiting.
    const provider = await discoverProvider(validateRemoteMcpUrl(server.endpointUrl));
    const scopes = normalizeOAuthScopes(server.oauthScopes);
    const { expiresAt, ...attempt } = await openAttempt(server.id, {
      // The callback keeps the provider, client and scopes of this moment, so the code is
      // exchanged with the same values that the browser was sent with.
      onCallback: (url) => finishSignIn(server.id, { provider, client, scopes }, url),
      page: CALLBACK_PAGE,
      timedOut: 'MCP OAuth connection timed out. Start again.',
    });
    const authorizationUrl = buildAuthorizationUrl(
      {
        authorizationUrl: provider.authorizationUrl,
        clientId: client.clientId,
        scopes,
        extraAuthorizationParams: { resource: provider.resource },
      },
      attempt,
    );
    return { authorizationUrl, expiresAt };
  },

  /**
   * A token that is still good, after a refresh when it needs one, and null for a server without
   * sign-in. A token that the server has rejected is replaced even before its time.
   */
  async accessToken(server: McpServerConfig, rejected?: string): Promise<string | null> {
    if (!server.oauthClientId) return null;
    const grant = readGrant(server);
    if (!grant) throw new Error('Connect OAuth for this remote MCP server first.');
    const { accessToken, refreshToken, expiresAt } = grant.tokens;
    // A token with 45 seconds left is refreshed, one with 90 seconds left is used. Without an
    // expiry time it counts as fresh until the server rejects it.
    const isFresh = !expiresAt || Date.parse(expiresAt) - Date.now() > REFRESH_SKEW_MS;
    // When another call has already renewed the token, the stored one differs from the rejected
    // one and is returned without a second refresh.
    if (isFresh && accessToken !== rejected) return accessToken;
    const connection = connectionOf(server.id);
    if (!refreshToken) {
      connection.problem = { message: EXPIRED, isRefusal: true };
      throw new Error(EXPIRED);
    }
    // A refresh token is often good for one use: everybody waits for the same request.
    connection.refresh ??= refreshGrant(server.id, connection, grant, refreshToken);
    // A failure reaches all who wait. The field is emptied when the request ends, so a later call
    // can try again.
    return connection.refresh;
  },

  /** Removes the grant here in any case, and fails when it could not be taken back at the server. */
  async revoke(server: McpServerConfig): Promise<void> {
    const connection = connectionOf(server.id);
    // From here on a browser that comes back finds no attempt and is refused.
    endAttempt(connection);
    // It may bring other tokens, which then are the ones to revoke.
    await connection.refresh?.catch(() => {});
    const grant = readable(() => grants.read(server.id));
    // Without a revocation endpoint there is nothing to ask, and no failure arises.
    const failure = grant?.revocationEndpoint ? await revokeRemotely(grant) : undefined;
    // Comes after the request, which needs the token, and whether or not that request succeeded.
    mcpOAuthService.clear(server.id);
    recordAudit({
      action: 'MCP OAuth Revoked',
      source: 'mcp',
      newValue: { serverId: server.id, remoteRevocation: failure === undefined },
    });
    if (failure === undefined) return;
    throw new Error(
      `Local MCP credentials were removed, but the authorization server could not be reached to revoke them: ${failure}`,
    );
  },

  /** Forgets the sign-in to a server, and whatever could still bring a new one. */
  clear(serverId: string): void {
    // Removing the stored grant is not enough: a request under way would write a new one if its
    // connection still counted as current.
    grants.remove(serverId);
    forgetConnection(serverId);
  },

  /** Ends what is under way. Grants stay. */
  shutdown: (serverIds: readonly string[]): void => serverIds.forEach(forgetConnection),
};

/**
 * Null means that nobody has signed in. A grant that cannot be used is an error instead, so the
 * caller can tell the two apart.
 */
function readGrant(server: McpServerConfig): McpOAuthGrant | null {
  const grant = readable(() => grants.read(server.id));
  if (!grant) return null;
  if (!server.endpointUrl) throw new Error('Remote MCP endpoint is missing.');
  // After a change of the address to another origin, this throws before the token can be sent
  // there.
  assertMcpOAuthResource(validateRemoteMcpUrl(server.endpointUrl), grant.resource);
  return grant;
}

function readable<Value>(read: () => Value): Value {
  try {
    return read();
  } catch (error) {
    throw new Error('Stored MCP credentials could not be decrypted. Reconnect this server.', {
      cause: error,
    });
  }
}

interface SignIn {
  readonly provider: OAuthProvider;
  readonly client: { readonly clientId: string; readonly clientSecret: null };
  readonly scopes: readonly string[];
}

/** The browser came back. */
async function finishSignIn(serverId: string, signIn: SignIn, callbackUrl: string): Promise<void> {
  const connection = connectionOf(serverId);
  const { attempt } = connection;
  const { pathname, searchParams: answer } = new URL(callbackUrl);
  // These checks come before the attempt is ended, so a stray request or a wrong state leaves the
  // real callback still possible.
  if (pathname !== CALLBACK_PAGE.path || !attempt || answer.get('state') !== attempt.state) {
    throw new Error('Invalid or expired MCP OAuth callback.');
  }
  // A code is good for one use, whatever comes of it.
  endAttempt(connection);
  try {
    const refusal = answer.get('error');
    if (refusal) throw new Error(`Authorization was not completed (${errorCode(refusal)}).`);
    const code = answer.get('code');
    if (!code) throw new Error('OAuth callback did not include an authorization code.');
    const { provider, client, scopes } = signIn;
    const { verifier, listener } = attempt;
    const tokens = await requestGrant(
      provider,
      buildAuthorizationCodeBody(client, { code, redirectUri: listener.redirectUri, verifier }),
    );
    // The server may have been changed or signed out while the provider answered.
    if (!isCurrent(serverId, connection)) throw new Error(CANCELLED);
    // An answer that names no scopes counts as a grant of all that were asked for: asked for
    // "read" and told nothing, the grant holds "read".
    const granted = tokens.scopes.length > 0 ? tokens.scopes : scopes;
    grants.write(serverId, {
      resource: provider.resource,
      authorizationEndpoint: '',
      tokenEndpoint: provider.tokenUrl,
      revocationEndpoint: provider.revocationUrl,
      clientId: client.clientId,
      requestedScopes: scopes,
      tokens: { ...tokens, scopes: granted },
    });
    // The status looks at a problem before it looks at the grant, so an old problem has to go
    // along with the old connection.
    replaceConnection(serverId);
    recordAudit({
      action: 'MCP OAuth Connected',
      source: 'mcp',
      newValue: { serverId, scopes: granted, resource: provider.resource },
    });
  } catch (error) {
    // Kept for the status, while the error itself goes on to whoever handles the callback.
    connection.problem = { message: messageOf(error), isRefusal: false };
    throw error;
  }
}

async function refreshGrant(
  serverId: string,
  connection: Connection,
  grant: McpOAuthGrant,
  refreshToken: string,
): Promise<string> {
  const { resource, tokenEndpoint: tokenUrl, clientId } = grant;
  try {
    const body = buildRefreshBody({ clientId, clientSecret: null }, refreshToken);
    const answer = await requestGrant({ resource, tokenUrl }, body);
    // Otherwise a slow refresh could overwrite the grant of a newer sign-in or bring back one that
    // was removed.
    if (!isCurrent(serverId, connection)) throw new Error(CANCELLED);
    const scopes = answer.scopes.length > 0 ? answer.scopes : grant.tokens.scopes;
    // The answer may come without a new refresh token or scopes. The old ones then stay, or the
    // next refresh would have nothing to send.
    const tokens = { ...answer, refreshToken: answer.refreshToken ?? refreshToken, scopes };
    grants.write(serverId, { ...grant, tokens });
    recordAudit({
      action: 'MCP OAuth Token Refreshed',
      source: 'mcp',
      newValue: { serverId, scopes },
    });
    return tokens.accessToken;
  } catch (error) {
    // Only another sign-in helps. After a failure of the network, the grant still holds.
    if (error instanceof ProviderRefusal) {
      connection.problem = { message: messageOf(error), isRefusal: true };
    }
    throw error;
  } finally {
    // Needed after a failure too: a rejected promise left here would be handed to each later
    // caller.
    connection.refresh = undefined;
  }
}

function requestGrant(
  { tokenUrl, resource }: Pick<OAuthProvider, 'tokenUrl' | 'resource'>,
  body: URLSearchParams,
): Promise<OAuthTokenSet> {
  // Changes the given body, so that the code exchange and the refresh both name the resource.
  body.set('resource', resource);
  return requestTokens({ tokenUrl }, body, 'MCP OAuth');
}

/** Answers why it failed, or nothing. */
async function revokeRemotely(grant: McpOAuthGrant): Promise<string | undefined> {
  const { revocationEndpoint, tokens, clientId, resource } = grant;
  // The refresh token goes first, since it could still bring new access tokens.
  const token = tokens.refreshToken ?? tokens.accessToken;
  const body = new URLSearchParams({ token, client_id: clientId, resource });
  try {
    const response = await postToProvider(
      revocationEndpoint ?? '',
      'OAuth revocation endpoint',
      'application/json',
      body,
    );
    // Only the status counts. The unread body is dropped to release the connection, and a failure
    // to do so changes nothing.
    await response.body?.cancel().catch(() => {});
    return response.ok ? undefined : `MCP OAuth revocation failed (HTTP ${response.status}).`;
  } catch (error) {
    // Returned and not thrown, so that the caller still gets to remove the local grant.
    return messageOf(error);
  }
}
