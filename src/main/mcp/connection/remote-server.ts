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

/** As much as a local server may send at once. */
const MAX_MESSAGE_BYTES = 10 * 1024 * 1024;
const LINE_FEED = 10;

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
  const isInSession = init.method === 'POST' && new Headers(init.headers).has('mcp-session-id');
  if (isInSession && FORGOTTEN_SESSION.includes(response.status)) {
    await response.body?.cancel().catch(() => {});
    throw new ConnectionLostError('The server no longer knows this connection.', 'session-over');
  }
  return limited(response);
}

/** Ends an answer, or a stream of them, at a message that is too long. */
function limited(response: Response): Response {
  const isStream = response.headers.get('content-type')?.startsWith('text/event-stream');
  let length = 0;
  const limit = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, controller) {
      // Each message of a stream is a line.
      const lineEnd = isStream ? chunk.lastIndexOf(LINE_FEED) : -1;
      length += lineEnd < 0 ? chunk.length : lineEnd;
      if (length > MAX_MESSAGE_BYTES)
        throw new Error('The MCP server answered with too much data.');
      if (lineEnd >= 0) length = chunk.length - lineEnd;
      controller.enqueue(chunk);
    },
  });
  return new Response(response.body?.pipeThrough(limit), response);
}

/** Only what the network did is a lost connection; a policy that refuses is not. */
function lostConnection(error: unknown): never {
  if (!(error instanceof Error) || error.cause === undefined) throw error;
  const { code, detail } = describeNetworkFailure(error);
  const isUnsent = NEVER_SENT.includes(code) && !/ECONNRESET|EPIPE|UND_ERR_SOCKET/.test(detail);
  throw new ConnectionLostError(error.message, isUnsent ? 'unsent' : 'unknown', { cause: error });
}
