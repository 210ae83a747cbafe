/*
 * Finds the sign-in addresses of an API from the metadata documents that OAuth and OpenID Connect
 * servers publish. The two known paths are asked one after the other, and the first document that
 * names both an authorization and a token address wins. The result is only what the server claims;
 * the addresses are not tested here.
 */
import type { OAuthDiscoveryResult } from '#shared/records/api-document';
import { parseJson, plainText, recordOf } from '#shared/workflow/json-value';

import { fetchWithValidatedRedirects } from '../../http/fetch-with-validated-redirects';
import { readResponseTextCapped } from '../../http/read-response';

const TIMEOUT_MS = 20_000;
const MAX_DOCUMENT_BYTES = 1024 * 1024;
const MAX_SCOPES = 50;

const DOCUMENTS = ['/.well-known/oauth-authorization-server', '/.well-known/openid-configuration'];

/** Asks an API where its users sign in. Null when it does not say. */
export async function discoverOAuthEndpoints(
  baseUrl: string,
): Promise<OAuthDiscoveryResult | null> {
  const base = URL.parse(baseUrl.trim());
  if (!base) return null;
  for (const path of DOCUMENTS) {
    // The paths begin with a slash, so they replace any path of the base: a base ending in /v1 is
    // still asked at the root of its host. A failure of any kind, such as a timeout or too large a
    // document, counts as no answer, so that the next path gets its turn.
    const found = await readMetadata(new URL(path, base)).catch(() => null);
    if (found) return found;
  }
  return null;
}

async function readMetadata(url: URL): Promise<OAuthDiscoveryResult | null> {
  const response = await fetchWithValidatedRedirects(
    url,
    { headers: { accept: 'application/json' }, signal: AbortSignal.timeout(TIMEOUT_MS) },
    { label: 'OAuth discovery' },
  );
  if (!response.ok) {
    // The body is not read, so it is cancelled to free the connection.
    await response.body?.cancel();
    return null;
  }
  const { text } = await readResponseTextCapped(response, MAX_DOCUMENT_BYTES, {
    onOverflow: 'throw',
    overflowMessage: () => 'OAuth discovery document is too large.',
  });
  const metadata = recordOf(parseJson(text));
  const address = (name: string) => plainText(metadata[name]).trim();
  const authorizationUrl = address('authorization_endpoint');
  const tokenUrl = address('token_endpoint');
  if (!authorizationUrl || !tokenUrl) return null;
  const { scopes_supported: scopes } = metadata;
  return {
    authorizationUrl,
    tokenUrl,
    revocationUrl: address('revocation_endpoint') || null,
    scopesSupported: Array.isArray(scopes) ? scopes.slice(0, MAX_SCOPES).map(plainText) : [],
    discoveredFrom: url.href,
  };
}
