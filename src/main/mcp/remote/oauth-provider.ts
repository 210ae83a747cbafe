/*
 * Finds out from a remote MCP server which OAuth provider signs its users in, and checks that a
 * grant fits the server it is used for. Discovery is left to the MCP SDK, which fetches through a
 * function with limits on time and size, and each endpoint it finds is validated before it is
 * returned.
 */
import { recordOf } from '#shared/workflow/json-value';

import { readResponseTextCapped } from '../../http/read-response';
import { secureMcpFetch, validateRemoteMcpUrl } from './remote-endpoint';

/** Who signs the user in to a remote server, as the server itself says. */
export interface OAuthProvider {
  /** What a grant is for. It is sent with every request, so that no other server accepts the token. */
  readonly resource: string;
  readonly authorizationUrl: string;
  readonly tokenUrl: string;
  readonly revocationUrl: string | null;
}

const TIMEOUT_MS = 20_000;
const MAX_ANSWER_BYTES = 1024 * 1024;

export async function discoverProvider(endpoint: URL): Promise<OAuthProvider> {
  // Loaded here, so the SDK's client code is not needed until a sign-in begins.
  const { discoverOAuthServerInfo } = await import('@modelcontextprotocol/sdk/client/auth.js');
  const { authorizationServerMetadata: found, resourceMetadata } = await discoverOAuthServerInfo(
    endpoint,
    { fetchFn: fetchMetadata },
  );
  if (!found?.authorization_endpoint || !found.token_endpoint) {
    throw new Error(
      'The MCP authorization server did not publish OAuth authorization and token endpoints.',
    );
  }
  const { revocation_endpoint: revocation } = recordOf(found);
  const checked = (address: string, label: string) => validateRemoteMcpUrl(address, label).href;
  // A server that names no resource is identified by its origin.
  const resource = resourceMetadata?.resource ?? endpoint.origin;
  assertMcpOAuthResource(endpoint, resource);
  return {
    resource,
    authorizationUrl: checked(found.authorization_endpoint, 'OAuth authorization endpoint'),
    tokenUrl: checked(found.token_endpoint, 'OAuth token endpoint'),
    revocationUrl:
      typeof revocation === 'string' ? checked(revocation, 'OAuth revocation endpoint') : null,
  };
}

/** Fails unless a grant for the resource may be shown to the endpoint. */
export function assertMcpOAuthResource(endpoint: URL, resource: string): void {
  const { origin, pathname } = validateRemoteMcpUrl(resource, 'OAuth protected resource');
  // Either path may contain the other: a resource at "/" fits an endpoint at "/mcp", while "/mcp"
  // and "/other" do not fit.
  const isWithin = pathname.startsWith(endpoint.pathname) || endpoint.pathname.startsWith(pathname);
  if (origin !== endpoint.origin || !isWithin) {
    throw new Error(
      'OAuth resource does not match this MCP server endpoint. Reconnect with the correct resource.',
    );
  }
}

/**
 * The signal set here takes the place of one given by the caller, and redirects are limited by the
 * fetch below it.
 */
async function fetchMetadata(address: string | URL, init?: RequestInit): Promise<Response> {
  const response = await secureMcpFetch(address, {
    ...init,
    signal: AbortSignal.timeout(TIMEOUT_MS),
  });
  const { text } = await readResponseTextCapped(response, MAX_ANSWER_BYTES, {
    onOverflow: 'throw',
  });
  // Empty text becomes null, because a Response with a status such as 204 must not have a body.
  return new Response(text || null, { status: response.status, headers: response.headers });
}
