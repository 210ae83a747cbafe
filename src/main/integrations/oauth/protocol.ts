/*
 * Builds what is sent to an OAuth provider and reads what its token address answers. A sign-in
 * first needs the address for the browser, then the body that trades the code for tokens; later
 * the refresh body trades the refresh token for new ones. Both bodies name the client through
 * clientFields, and both kinds of answer fit parseOAuthTokenResponse. The redirect address and the
 * proof key must belong to the same attempt in the first two steps, or the provider refuses the
 * code.
 */
import { parseJson, plainText, recordOf } from '#shared/workflow/json-value';

/** The sign-in in a browser with a code and a proof key. Nothing in here stores or sends anything. */

export interface OAuthClientConfig {
  readonly authorizationUrl: string;
  readonly tokenUrl: string;
  readonly revocationUrl: string | null;
  readonly clientId: string;
  readonly clientSecret: string | null;
  readonly scopes: readonly string[];
  readonly extraAuthorizationParams: Readonly<Record<string, string>>;
}

export interface OAuthTokenSet {
  readonly accessToken: string;
  readonly refreshToken: string | null;
  readonly tokenType: string;
  readonly scopes: readonly string[];
  /** Null when it does not expire. */
  readonly expiresAt: string | null;
  readonly obtainedAt: string;
}

/** Only this application sets them. */
const RESERVED = [
  'client_id',
  'redirect_uri',
  'response_type',
  'scope',
  'state',
  'code_challenge',
  'code_challenge_method',
];

export function buildAuthorizationUrl(
  {
    authorizationUrl,
    clientId,
    scopes,
    extraAuthorizationParams,
  }: Omit<OAuthClientConfig, 'tokenUrl' | 'revocationUrl' | 'clientSecret'>,
  attempt: { readonly redirectUri: string; readonly state: string; readonly challenge: string },
): string {
  const url = new URL(authorizationUrl);
  for (const [written, value] of Object.entries(extraAuthorizationParams)) {
    const name = written.trim();
    // The comparison ignores case, so 'State' is refused as well as 'state'.
    if (name && !RESERVED.includes(name.toLowerCase())) url.searchParams.set(name, value);
  }
  const parameters = {
    response_type: 'code',
    client_id: clientId,
    redirect_uri: attempt.redirectUri,
    state: attempt.state,
    code_challenge: attempt.challenge,
    code_challenge_method: 'S256',
    ...(scopes.length > 0 && { scope: scopes.join(' ') }),
  };
  // These are set last, and set replaces, so they also win over the same names in the query of the
  // stored address.
  for (const [name, value] of Object.entries(parameters)) url.searchParams.set(name, value);
  return url.href;
}

type Client = Pick<OAuthClientConfig, 'clientId' | 'clientSecret'>;

export const buildAuthorizationCodeBody = (
  client: Client,
  grant: { readonly code: string; readonly redirectUri: string; readonly verifier: string },
): URLSearchParams =>
  new URLSearchParams({
    grant_type: 'authorization_code',
    code: grant.code,
    redirect_uri: grant.redirectUri,
    code_verifier: grant.verifier,
    ...clientFields(client),
  });

export const buildRefreshBody = (client: Client, refreshToken: string): URLSearchParams =>
  new URLSearchParams({
    grant_type: 'refresh_token',
    refresh_token: refreshToken,
    ...clientFields(client),
  });

/**
 * A client without a secret sends its ID alone; an empty client_secret field could be taken for a
 * wrong one.
 */
export const clientFields = ({ clientId, clientSecret }: Client) => ({
  client_id: clientId,
  ...(clientSecret && { client_secret: clientSecret }),
});

const MAX_SCOPES = 100;

/** Scopes from a list, or from a text with blanks or commas between them. Each comes once. */
export function normalizeOAuthScopes(value: unknown): string[] {
  // Items of a list are not split: 'read, write' as a text gives two scopes, but as one item of a
  // list it stays one.
  const items: readonly unknown[] = Array.isArray(value) ? value : plainText(value).split(/[\s,]+/);
  const scopes = items.map((item) => plainText(item).trim()).filter(Boolean);
  return [...new Set(scopes)].slice(0, MAX_SCOPES);
}

const MAX_LIFE_SECONDS = 365 * 24 * 60 * 60;

/** Reads the answer of a provider's token address. */
export function parseOAuthTokenResponse(
  body: string,
  contentType: string,
  previousRefreshToken: string | null = null,
  now = new Date(),
): OAuthTokenSet {
  const isForm = /application\/x-www-form-urlencoded/i.test(contentType);
  const json = isForm ? undefined : parseJson(body);
  // A body that is not JSON is read as a form, even when its content type does not say so.
  const fields =
    json === undefined ? Object.fromEntries(new URLSearchParams(body)) : recordOf(json);
  const text = (name: string) => {
    const value = fields[name];
    return typeof value === 'string' ? value.trim() : '';
  };
  const accessToken = text('access_token');
  if (!accessToken) {
    throw new Error('OAuth provider response did not include an access token.');
  }
  // A form gives the number as text, hence the conversion. A missing field becomes NaN, and like
  // zero or a negative number it leads to no expiry.
  const life = Number(fields.expires_in);
  // The cap also keeps the date within what toISOString can write; a huge number would make it
  // throw.
  const lifeMs = Math.min(life, MAX_LIFE_SECONDS) * 1000;
  return {
    accessToken,
    refreshToken: text('refresh_token') || previousRefreshToken,
    tokenType: text('token_type') || 'Bearer',
    scopes: normalizeOAuthScopes(fields.scope),
    expiresAt:
      Number.isFinite(life) && life > 0 ? new Date(now.getTime() + lifeMs).toISOString() : null,
    obtainedAt: now.toISOString(),
  };
}
