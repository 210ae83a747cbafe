import { randomBytes, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import type { Duplex } from 'node:stream';
import { pipeline } from 'node:stream/promises';

import { APP_DOMAIN, APP_ORIGIN, SPLASH_PATH } from '#shared/page-address';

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
  /** The one page that anybody may read: the browser asks for it before it has the cookie. */
  readonly splash: string;
  /** Takes over a request for a socket, or answers false to refuse it. */
  connect(request: IncomingMessage, socket: Duplex, head: Buffer): boolean;
  /**
   * Gives the browser its cookie anew: it forgets all when its network process ends, and a page can set
   * so many that no request gets through.
   */
  renewCookies(): Promise<void>;
}

const SPLASH_HEADERS = {
  'Content-Type': 'text/html; charset=utf-8',
  'Content-Security-Policy':
    "default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data:",
  'Cache-Control': 'no-store',
  'X-Content-Type-Options': 'nosniff',
};

/**
 * Every user of this machine can connect. Nobody gets much memory or time before he has shown the
 * cookie, and when many try, the newest connection takes the place of the oldest.
 */
const FOR_STRANGERS = { connections: 32, headerBytes: 2 ** 15, patienceMs: 5000 } as const;

/** Serves pages to the application's own browser, and nothing to anybody else. */
export async function startLoopbackServer(routes: Routes): Promise<LoopbackServer> {
  const cookie = { name: 'orvane', value: randomBytes(32).toString('base64url') };
  const strangers = new Set<Duplex>();
  const limits = {
    maxHeaderSize: FOR_STRANGERS.headerBytes,
    headersTimeout: FOR_STRANGERS.patienceMs,
    requestTimeout: FOR_STRANGERS.patienceMs,
    connectionsCheckingInterval: FOR_STRANGERS.patienceMs / 5,
  };
  const server = createServer(limits, (request, response) => {
    if (isOurHost(request) && request.url?.startsWith(SPLASH_PATH)) {
      response.writeHead(200, SPLASH_HEADERS).end(routes.splash);
    } else if (!isFromOurPages(request)) {
      response.writeHead(403, { Connection: 'close' }).end();
    } else if (hasCookie(request, (given) => isEqual(given, `${cookie.name}=${cookie.value}`))) {
      strangers.delete(request.socket);
      answer(request, response, routes).catch(() => response.destroy());
    } else if (!hasCookie(request, (given) => given.startsWith(`${cookie.name}=`))) {
      const address = `http://${request.headers.host}${request.url}`;
      const again = { Location: address, 'Cache-Control': 'no-store' };
      void routes.renewCookies().then(() => response.writeHead(307, again).end());
    } else {
      response.writeHead(403, { Connection: 'close' }).end();
    }
  });
  server.on('connection', (socket: Socket) => {
    strangers.add(socket);
    socket.on('close', () => strangers.delete(socket));
    const [oldest] = strangers;
    if (strangers.size > FOR_STRANGERS.connections) oldest?.destroy();
  });
  server.on('clientError', (error: NodeJS.ErrnoException, socket) => {
    if (error.code === 'HPE_HEADER_OVERFLOW') void routes.renewCookies();
    socket.destroy();
  });
  server.on('upgrade', (request, socket, head) => {
    if (isOurHost(request) && routes.connect(request, socket, head)) strangers.delete(socket);
    else socket.destroy();
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const address = server.address();
  if (address === null || typeof address === 'string') throw new Error('No port is free.');
  return { port: address.port, cookie };
}

const isOurHost = ({ headers }: IncomingMessage): boolean =>
  headers.host?.endsWith(`.${APP_DOMAIN}`) === true;

const hasCookie = (
  { headers }: IncomingMessage,
  isIt: (nameAndValue: string) => boolean,
): boolean => headers.cookie?.split('; ').some(isIt) === true;

function isFromOurPages(request: IncomingMessage): boolean {
  const { headers } = request;
  // "none" is the browser itself, going where it was sent.
  const sources = ['none', 'same-origin'];
  // All origins of the application form one site. Its pages show what the others serve, never the reverse.
  if (`http://${headers.host}` !== APP_ORIGIN) sources.push('same-site');
  return isOurHost(request) && sources.includes(String(headers['sec-fetch-site']));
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
