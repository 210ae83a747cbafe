/*
 * Tests and normalizes the settings of an OAuth sign-in before they are stored or used. New input
 * goes through normalizeOAuthConfig, which passes each address through assertOAuthEndpoint and
 * decides whether the stored client secret may stay. That decision and isSameClient share one
 * rule, movesElsewhere: what was given to one set of origins must not follow the settings to a new
 * one. Nothing here stores anything; bad input ends in an error whose text names the setting.
 */
import { isLinkLocalHost, isLoopbackHost } from '#shared/network/hosts';

import { normalizeOAuthScopes, type OAuthClientConfig } from './protocol';

/** The settings of a sign-in as a form or a manifest gives them. */
export interface OAuthConfigInput {
  readonly authorizationUrl: string;
  readonly tokenUrl: string;
  readonly revocationUrl?: string | null | undefined;
  readonly clientId: string;
  /** Left out, the stored one stays; an empty one removes it. */
  readonly clientSecret?: string | null | undefined;
  readonly scopes: readonly string[];
  readonly extraAuthorizationParams?: Readonly<Record<string, string>> | undefined;
}

/** Tokens and secrets go to these addresses, so they are tested before each use. */
export function assertOAuthEndpoint(address: string, label: string): URL {
  const url = URL.parse(address);
  const refuse = (reason: string): never => {
    throw new Error(`${label} ${reason}`);
  };
  // The return is needed for the compiler: a call of an arrow function like this one does not
  // narrow url, so without it url could still be null below.
  if (!url) return refuse('must be a valid HTTPS URL.');
  if (url.protocol !== 'https:') refuse('must use HTTPS.');
  if (url.username || url.password) refuse('must not contain embedded credentials.');
  if (url.hash) refuse('must not contain a URL fragment.');
  if (isLinkLocalHost(url.hostname) || isLoopbackHost(url.hostname)) {
    refuse('must not target localhost or a link-local host.');
  }
  return url;
}

const MAX_CLIENT_ID_LENGTH = 500;
const MAX_EXTRA_PARAMETERS = 30;

export function normalizeOAuthConfig(
  input: OAuthConfigInput,
  stored: OAuthClientConfig | null,
): OAuthClientConfig {
  const { revocationUrl, clientSecret, extraAuthorizationParams = {} } = input;
  const config = {
    authorizationUrl: assertOAuthEndpoint(input.authorizationUrl, 'Authorization URL').href,
    tokenUrl: assertOAuthEndpoint(input.tokenUrl, 'Token URL').href,
    revocationUrl: revocationUrl ? assertOAuthEndpoint(revocationUrl, 'Revocation URL').href : null,
  };
  const clientId = input.clientId.trim();
  if (!clientId || clientId.length > MAX_CLIENT_ID_LENGTH) {
    throw new Error('OAuth client ID is required and must be under 500 characters.');
  }
  // The secret stays only while the token and revocation addresses keep to origins that already
  // had it. A new path on the same host keeps it; a new host or port drops it, and the user has to
  // enter it again.
  const keptSecret = stored && !movesElsewhere(stored, config) ? stored.clientSecret : null;
  // Trimming comes before the filter, so a name or value of blanks is dropped too, and the limit
  // of 30 counts only the pairs that are left.
  const extra = Object.entries(extraAuthorizationParams)
    .map(([name, value]) => [name.trim(), String(value).trim()] as const)
    .filter(([name, value]) => name && value)
    .slice(0, MAX_EXTRA_PARAMETERS);
  return {
    ...config,
    clientId,
    clientSecret: clientSecret === undefined ? keptSecret : clientSecret?.trim() || null,
    scopes: normalizeOAuthScopes(input.scopes),
    extraAuthorizationParams: Object.fromEntries(extra),
  };
}

type SecretAddresses = Pick<OAuthClientConfig, 'tokenUrl' | 'revocationUrl'>;

/**
 * The authorization address is left out, as the browser gets no secret to carry there. A missing
 * revocation address adds no origin.
 */
const originsOf = ({ tokenUrl, revocationUrl }: SecretAddresses) =>
  [tokenUrl, revocationUrl].flatMap((url) => (url ? new URL(url).origin : []));

/** Whether secrets would go to somebody who did not have them before. */
function movesElsewhere(stored: SecretAddresses, next: SecretAddresses): boolean {
  const known = originsOf(stored);
  return originsOf(next).some((origin) => !known.includes(origin));
}

/** Whether tokens of one client still hold for the other. Scopes do not matter. */
export function isSameClient(stored: OAuthClientConfig, next: OAuthClientConfig): boolean {
  // The revocation address is not compared as text: it may change or go away as long as it brings
  // no new origin.
  return (
    stored.authorizationUrl === next.authorizationUrl &&
    stored.tokenUrl === next.tokenUrl &&
    stored.clientId === next.clientId &&
    stored.clientSecret === next.clientSecret &&
    !movesElsewhere(stored, next)
  );
}
