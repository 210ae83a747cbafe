import { describeNetworkFailure } from '#node/network/network-failure';
import { messageOf } from '#shared/errors';
import type { McpServerConfig } from '#shared/records/mcp-server';

import { mcpOAuthService } from '../remote/mcp-oauth-service';
import { secureMcpFetch, validateRemoteMcpUrl } from '../remote/remote-endpoint';
import { ConnectionLostError } from './connection-lost';
import type { Link } from './link';

const RECONNECTION = {
  initialReconnectionDelay: 1000,
  reconnectionDelayGrowFactor: 1.5,
  maxReconnectionDelay: 15_000,
  maxRetries: 3,
};

/** So servers answer for a session that they do not know, most often after a restart. */
const FORGOTTEN_SESSION = [400, 404];

const NEVER_SENT = ['refused', 'dns', 'offline', 'certificate', 'proxy'];

export async function remoteServer(server: McpServerConfig): Promise<Link> {
  const { StreamableHTTPClientTransport } =
    await import('@modelcontextprotocol/sdk/client/streamableHttp.js');
  const transport = new StreamableHTTPClientTransport(
    validateRemoteMcpUrl(server.endpointUrl ?? ''),
    {
      fetch: (address, init) => signedFetch(server, address, init),
      reconnectionOptions: RECONNECTION,
    },
  );
  return {
    transport,
    explain(error) {
      const isSignInMissing = Object(error).code === 401 && !server.oauthClientId;
      return isSignInMissing
        ? 'This server asks for a sign-in. Enter its OAuth client ID in the advanced settings, then connect again.'
        : messageOf(error);
    },
    end: () => transport.close(),
  };
}

/** Tokens end while a connection goes on, so each request takes the one that holds now. */
async function signedFetch(
  server: McpServerConfig,
  address: string | URL,
  init: RequestInit = {},
): Promise<Response> {
  const send = (token: string | null) => {
    const headers = new Headers(init.headers);
    if (token) headers.set('authorization', `Bearer ${token}`);
    return secureMcpFetch(address, { ...init, headers }).catch(lostConnection);
  };
  const token = await mcpOAuthService.accessToken(server);
  let response = await send(token);
  if (response.status === 401 && token) {
    await response.body?.cancel().catch(() => {});
    response = await send(await mcpOAuthService.accessToken(server, token));
  }
  if (
    FORGOTTEN_SESSION.includes(response.status) &&
    new Headers(init.headers).has('mcp-session-id')
  ) {
    await response.body?.cancel().catch(() => {});
    throw new ConnectionLostError('The server no longer knows this connection.', false);
  }
  return response;
}

/** Only what the network did is a lost connection; a policy that refuses is not. */
function lostConnection(error: unknown): never {
  if (!(error instanceof Error) || error.cause === undefined) throw error;
  const { code, detail } = describeNetworkFailure(error);
  const isReset = /ECONNRESET|EPIPE|UND_ERR_SOCKET/.test(detail);
  throw new ConnectionLostError(error.message, isReset || !NEVER_SENT.includes(code), {
    cause: error,
  });
}
