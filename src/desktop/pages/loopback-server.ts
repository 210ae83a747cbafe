import { randomBytes, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import { pipeline } from 'node:stream/promises';

import { APP_DOMAIN, APP_ORIGIN } from '#shared/page-address';

export interface PageRequest {
  /** One of the application's own hosts. */
  readonly host: string;
  /** Path and query. */
  readonly path: string;
  readonly headers: Headers;
  readonly signal: AbortSignal;
}

export interface LoopbackServer {
  readonly port: number;
  /** The cookie that tells the application's own browser from every other program. */
  readonly cookie: { readonly name: string; readonly value: string };
}

interface Routes {
  answer(request: PageRequest): Promise<Response>;
  /** Takes over a request for a socket, or answers false to refuse it. */
  connect(request: IncomingMessage, socket: Duplex, head: Buffer): boolean;
}

/** New windows wait here, without an answer, until they are told where to go. */
export const WAITING_PATH = '/opening';

/** More than all cookies that the browser keeps for a domain: pages of files may set them too. */
const LARGEST_HEADERS = 2 ** 20;

/** Serves pages to the application's own browser, and nothing to anybody else. */
export async function startLoopbackServer(routes: Routes): Promise<LoopbackServer> {
  const cookie = { name: 'orvane', value: randomBytes(32).toString('base64url') };
  const server = createServer({ maxHeaderSize: LARGEST_HEADERS }, (request, response) => {
    if (request.url?.startsWith(WAITING_PATH)) return;
    if (!isFromOurPages(request, `${cookie.name}=${cookie.value}`)) {
      response.writeHead(403).end();
      return;
    }
    answer(request, response, routes).catch(() => response.destroy());
  });
  server.on('upgrade', (request, socket, head) => {
    if (!isOurHost(request) || !routes.connect(request, socket, head)) socket.destroy();
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const address = server.address();
  if (address === null || typeof address === 'string') throw new Error('No port is free.');
  return { port: address.port, cookie };
}

const isOurHost = ({ headers }: IncomingMessage): boolean =>
  headers.host?.endsWith(`.${APP_DOMAIN}`) === true;

function isFromOurPages(request: IncomingMessage, cookie: string): boolean {
  const { headers } = request;
  const hasCookie = headers.cookie?.split('; ').some((given) => isEqual(given, cookie)) === true;
  // "none" is the browser itself, going where it was sent.
  const sources = ['none', 'same-origin'];
  // All origins of the application form one site. Its pages show what the others serve, never the reverse.
  if (`http://${headers.host}` !== APP_ORIGIN) sources.push('same-site');
  return isOurHost(request) && hasCookie && sources.includes(String(headers['sec-fetch-site']));
}

/** Compares without telling by its duration how much was right. */
function isEqual(given: string, expected: string): boolean {
  return (
    given.length === expected.length && timingSafeEqual(Buffer.from(given), Buffer.from(expected))
  );
}

async function answer(
  request: IncomingMessage,
  response: ServerResponse,
  routes: Routes,
): Promise<void> {
  const abandoned = new AbortController();
  response.on('close', () => abandoned.abort());
  const { status, headers, body } = await routes.answer({
    host: request.headers.host ?? '',
    path: request.url ?? '/',
    headers: new Headers(
      Object.entries(request.headers).map(([name, value]) => [name, String(value)]),
    ),
    signal: abandoned.signal,
  });
  response.writeHead(status, Object.fromEntries(headers));
  if (body && request.method !== 'HEAD') await pipeline(body, response);
  else response.end();
}
