/*
 * Decides whether an HTTP request may reach the MCP server, reads its body and hands it to a
 * server built for that request alone. answerRequest runs the checks first, then the reading, then
 * the SDK. Whatever is turned down on the way is thrown as a Refusal and becomes a JSON-RPC error
 * with the matching status; any other error goes on to the caller.
 */
import { timingSafeEqual } from 'node:crypto';
import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from 'node:http';

import { parseJson } from '#shared/workflow/json-value';

import { buildServer } from './build-server';
import { serverSettings } from './server-settings';

export const ENDPOINT_PATH = '/mcp';
const MAX_BODY_BYTES = 1_000_000;
const LOOPBACK_HOSTS: readonly string[] = ['127.0.0.1', 'localhost', '[::1]', '::1'];

/**
 * Marks an error whose message is meant for the client, along with the HTTP status to send.
 */
class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

/** Answers one request to the MCP server, which knows nothing of earlier ones. */
export async function answerRequest(
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  try {
    // Comes before the body is read, so that a caller without access cannot make the app buffer
    // anything.
    checkRequest(request);
    const message = await readMessage(request);
    const sdk = await import('@modelcontextprotocol/sdk/server/streamableHttp.js');
    const server = await buildServer();
    const transport = new sdk.StreamableHTTPServerTransport({ sessionIdGenerator: undefined });
    // Ends the waiting of tools whose client went away.
    response.on('close', () => void server.close());
    await server.connect(transport);
    // The body stream is used up by now, so the parsed message has to be passed along.
    await transport.handleRequest(request, response, message);
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    refuse(response, error.status, error.message);
  }
}

export function refuse(response: ServerResponse, status: number, message: string): void {
  // Once headers are out, a second writeHead would throw.
  if (response.headersSent) return;
  const body = { jsonrpc: '2.0', error: { code: -32_000, message }, id: null };
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
}

/**
 * The order decides the answer when several things are wrong: a GET without a token gets 401, not
 * 405, and a foreign host learns nothing about paths.
 */
function checkRequest({ headers, url = '', method }: IncomingMessage): void {
  if (!isAllowedLocalRequest(headers)) {
    throw new Refusal(403, 'Only local clients may call the Orvane MCP server.');
  }
  if (url.split('?')[0] !== ENDPOINT_PATH) {
    throw new Refusal(404, `Not found. The endpoint is ${ENDPOINT_PATH}.`);
  }
  if (!isAuthorized(headers.authorization, serverSettings.token())) {
    throw new Refusal(
      401,
      'Missing or wrong access token. Copy it from Orvane → Connectors → MCP.',
    );
  }
  if (method !== 'POST') {
    throw new Refusal(405, 'This server is stateless: send requests with POST.');
  }
}

/** A page of a foreign site reaches this machine too, by a name of its own or with its origin. */
export function isAllowedLocalRequest({ host = '', origin }: IncomingHttpHeaders): boolean {
  // The port is cut off first, so "localhost:42110" is compared as "localhost". A missing Host
  // header is compared as empty text and refused.
  if (!LOOPBACK_HOSTS.includes(host.toLowerCase().replace(/:\d+$/, ''))) return false;
  // Programs that are not browsers usually send no origin, so its absence is accepted. An origin
  // of "null" does not parse as a URL and is refused.
  return origin === undefined || LOOPBACK_HOSTS.includes(URL.parse(origin)?.hostname ?? '');
}

function isAuthorized(header: string | undefined, token: string | null): boolean {
  if (!token || !header?.startsWith('Bearer ')) return false;
  const given = Buffer.from(header.slice('Bearer '.length).trim());
  const expected = Buffer.from(token);
  // timingSafeEqual throws for buffers of different length, so the lengths are compared first.
  return given.length === expected.length && timingSafeEqual(given, expected);
}

async function readMessage(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = [];
  let size = 0;
  // Leaving the loop early would normally destroy the request and its socket, and the 413 could
  // not be sent.
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    size += chunk.length;
    if (size > MAX_BODY_BYTES) {
      // The client reads the refusal once it has sent everything.
      request.resume();
      throw new Refusal(413, 'Request too large.');
    }
    chunks.push(chunk);
  }
  // Chunks are joined before decoding, because a character of several bytes may be split between
  // two of them.
  const message = parseJson(Buffer.concat(chunks).toString());
  if (message === undefined) throw new Refusal(400, 'The request body is not valid JSON.');
  return message;
}
