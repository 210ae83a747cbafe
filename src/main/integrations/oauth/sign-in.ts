/*
 * Takes a connector through a sign-in in the user's browser. beginSignIn tests the settings and
 * the policy, opens an attempt and gives the address to visit. When the browser comes back,
 * finishSignIn finds the attempt by its state, ends it, and lets exchangeCode trade the code for
 * tokens and store them. The attempt links the two halves: it holds the state and the proof key,
 * while the caller gets just the address and the end time.
 */
import { messageOf } from '#shared/errors';

import { recordAudit } from '../../audit/audit';
import { CALLBACK_HOST, CALLBACK_PATH } from '../../http/callback-listener';
import { policyService } from '../../policy/policy-service';
import { NOT_CONNECTED, requireConfig } from './access-token';
import { openAttempt } from './attempts';
import { assertOAuthEndpoint } from './client-config';
import {
  type Connection,
  connectionByState,
  endAttempt,
  isCurrent,
  replaceConnection,
  type SignInAttempt,
} from './connections';
import { buildAuthorizationCodeBody, buildAuthorizationUrl } from './protocol';
import { errorCode, requestTokens } from './provider-requests';
import { storedTokens } from './stored-connection';

export interface StartedSignIn {
  readonly integrationId: string;
  /** For the user's browser. */
  readonly authorizationUrl: string;
  readonly expiresAt: string;
}

/** Prepares a sign-in. It ends when the browser comes back, or after 5 minutes. */
export async function beginSignIn(integrationId: string): Promise<StartedSignIn> {
  const config = requireConfig(integrationId);
  const { hostname } = assertOAuthEndpoint(config.authorizationUrl, 'Authorization URL');
  assertOAuthEndpoint(config.tokenUrl, 'Token URL');
  // The policy is asked before the attempt is opened, so a forbidden host leaves no listener
  // waiting and does not end an earlier attempt.
  policyService.assert({
    action: 'network.request',
    context: { host: hostname, method: 'GET' },
  });
  // What is left after expiresAt is taken out, the redirect address, state and challenge, is what
  // the browser's address needs.
  const { expiresAt, ...attempt } = await openAttempt(integrationId, {
    onCallback: finishSignIn,
    timedOut: 'OAuth connection timed out. Start the connection again.',
  });
  return {
    integrationId,
    authorizationUrl: buildAuthorizationUrl(config, attempt),
    expiresAt,
  };
}

/** The browser came back from the provider. Gives the connector that is signed in to now. */
export async function finishSignIn(callbackUrl: string): Promise<string> {
  const url = URL.parse(callbackUrl);
  const isOurs =
    url?.protocol === 'http:' && url.hostname === CALLBACK_HOST && url.pathname === CALLBACK_PATH;
  if (!isOurs) throw new Error('Invalid OAuth callback origin or path.');
  // The state is the only link back to a connector. A missing one becomes an empty text, which
  // matches no attempt, as each has a state of 32 random bytes.
  const [integrationId, connection] = connectionByState(url.searchParams.get('state') ?? '') ?? [];
  // Taken before endAttempt, which clears it on the connection; the exchange still needs its
  // verifier and redirect address.
  const attempt = connection?.attempt;
  if (!integrationId || !attempt || attempt.expiresAt <= Date.now()) {
    throw new Error('OAuth callback state is invalid or expired.');
  }
  // A code is good for one use, whatever comes of it.
  endAttempt(connection);
  try {
    await exchangeCode(integrationId, connection, attempt, url.searchParams);
  } catch (error) {
    const message = messageOf(error) || 'OAuth token exchange failed.';
    // The problem goes on the connection that the attempt began with. If that one was replaced or
    // forgotten meanwhile, the status no longer reads it.
    connection.problem = { message, isRefusal: false };
    throw error;
  }
  return integrationId;
}

async function exchangeCode(
  integrationId: string,
  connection: Connection,
  { verifier, listener: { redirectUri } }: SignInAttempt,
  answer: URLSearchParams,
): Promise<void> {
  const refusal = answer.get('error');
  if (refusal) throw new Error(`OAuth authorization was not completed (${errorCode(refusal)}).`);
  const code = answer.get('code')?.trim();
  if (!code) throw new Error('OAuth callback did not include an authorization code.');

  const config = requireConfig(integrationId);
  const body = buildAuthorizationCodeBody(config, { code, redirectUri, verifier });
  const granted = await requestTokens(config, body);
  // The connection may have been dropped while the provider was answering; tokens stored now would
  // bring it back.
  if (!isCurrent(integrationId, connection)) throw new Error(NOT_CONNECTED);
  // A provider may leave the scopes out when it grants just what was asked for, so the configured
  // ones are taken.
  const scopes = granted.scopes.length > 0 ? granted.scopes : config.scopes;
  storedTokens.write(integrationId, { ...granted, scopes });
  // Follows the write without a pause between them, so that a refresh begun with the older tokens
  // finds its connection replaced.
  replaceConnection(integrationId);
  recordAudit({
    action: 'OAuth Connected',
    source: 'managed-oauth',
    newValue: {
      integrationId,
      scopes,
      expiresAt: granted.expiresAt,
      hasRefreshToken: granted.refreshToken !== null,
    },
  });
}
