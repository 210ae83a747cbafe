/*
 * Works out what the user is told about a connector's sign-in, from two sources: the encrypted
 * records, and the attempt and problem held in memory. connectionStatus reads both, lets stateOf
 * pick one state, and derives the remaining fields. It is computed anew on each call, because the
 * answer changes with the clock. The client secret is taken out before the settings leave.
 */
import type { OAuthConnectionStatus, OAuthPublicConfig } from '#shared/records/integration';

import { connectionOf } from './connections';
import type { OAuthClientConfig, OAuthTokenSet } from './protocol';
import { storedConfigs, storedTokens } from './stored-connection';

const EXPIRING_WINDOW_MS = 10 * 60_000;

interface Stored {
  readonly config: OAuthClientConfig | null;
  readonly tokens: OAuthTokenSet | null;
  readonly damage?: string;
}

/** How the sign-in to a connector stands right now. */
export function connectionStatus(integrationId: string): OAuthConnectionStatus {
  const { config, tokens, damage } = readStored(integrationId);
  const { attempt, problem } = connectionOf(integrationId);
  // Damage goes first, since unreadable records matter more than an older failure.
  const message = damage ?? problem?.message ?? null;
  const state = stateOf({ config, tokens }, { damage, isSigningIn: Boolean(attempt), message });
  const hasRefreshToken = Boolean(tokens?.refreshToken);
  // Expired tokens are over only without a refresh token. With one, the state is 'expired' while
  // reconnectRequired stays false, unless the provider refused.
  const isOver = tokens !== null && !hasRefreshToken && timeLeft(tokens) <= 0;
  const isUsable = tokens !== null && !isOver && !problem?.isRefusal;
  const grantedScopes = tokens?.scopes ?? [];
  return {
    integrationId,
    state,
    configured: config !== null,
    config: config && publicConfig(config),
    expiresAt: tokens?.expiresAt ?? null,
    grantedScopes,
    missingScopes: config?.scopes.filter((scope) => !grantedScopes.includes(scope)) ?? [],
    hasRefreshToken,
    lastRefreshAt: tokens?.obtainedAt ?? null,
    // A failure on the way takes nothing from tokens that still hold.
    reconnectRequired: !isUsable && (state === 'error' || tokens !== null),
    error: state === 'error' ? message : null,
  };
}

function readStored(integrationId: string): Stored {
  // Either record failing counts as damage to both, so the status is still given instead of an
  // error.
  try {
    return { config: storedConfigs.read(integrationId), tokens: storedTokens.read(integrationId) };
  } catch {
    const damage = 'Stored OAuth credentials could not be decrypted. Reconnect this integration.';
    return { config: null, tokens: null, damage };
  }
}

function stateOf(
  { config, tokens }: Stored,
  now: { damage: string | undefined; isSigningIn: boolean; message: string | null },
): OAuthConnectionStatus['state'] {
  // The order decides: a running sign-in hides the problem of an earlier one, and a problem hides
  // how long the tokens last.
  if (now.damage) return 'error';
  if (!config) return 'not-configured';
  if (now.isSigningIn) return 'connecting';
  if (now.message) return 'error';
  if (!tokens) return 'disconnected';
  const left = timeLeft(tokens);
  // With 6 minutes left the state is 'expiring', with 11 it is 'connected', and with exactly 0 it
  // is 'expired'.
  if (left <= 0) return 'expired';
  return left <= EXPIRING_WINDOW_MS ? 'expiring' : 'connected';
}

/**
 * Tokens without an end get Infinity, which passes both comparisons in stateOf and gives
 * 'connected'.
 */
const timeLeft = ({ expiresAt }: OAuthTokenSet) =>
  expiresAt ? Date.parse(expiresAt) - Date.now() : Infinity;

/** Without the secret. */
function publicConfig({ clientSecret, ...config }: OAuthClientConfig): OAuthPublicConfig {
  return { ...config, hasClientSecret: clientSecret !== null };
}
