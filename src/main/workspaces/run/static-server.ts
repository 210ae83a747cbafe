import { randomBytes } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { extname } from 'node:path';

import { resolveStaticPreviewFile } from './static-path';

const MIME: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
};

const REFUSALS = { 400: 'Bad request', 403: 'Forbidden', 404: 'Not found' } as const;

const KEY = 'preview';
const NOT_INVITED =
  'This preview belongs to somebody who works with Orvane. Open it from there, with its whole address.';

/**
 * Serves the files of a folder to whoever has the address that it answers with: other users of this
 * machine, and pages in a browser, can reach the port too. Resolves once it listens.
 */
export function startStaticServer(
  rootDir: string,
  port: number,
): Promise<{ readonly server: Server; readonly url: string }> {
  const { promise, resolve, reject } = Promise.withResolvers<{ server: Server; url: string }>();
  const key = randomBytes(24).toString('base64url');
  const server = createServer((request, response) => {
    if (isInvited(request, response, port, key)) void serveStatic(rootDir, request, response);
    else response.writeHead(403).end(NOT_INVITED);
  });
  // Also later ones, which concern single connections.
  server.on('error', reject);
  server.listen(port, '127.0.0.1', () =>
    resolve({ server, url: `http://localhost:${port}/?${KEY}=${key}` }),
  );
  return promise;
}

/** The first page comes by the whole address. A cookie lets in what it loads and links to. */
function isInvited(
  { headers, url = '/' }: IncomingMessage,
  response: ServerResponse,
  port: number,
  key: string,
): boolean {
  // A foreign name that leads to this machine would make the pages that of a stranger's site.
  if (![`localhost:${port}`, `127.0.0.1:${port}`].includes(headers.host ?? '')) return false;
  const cookie = `${KEY}-${port}=${key}`;
  if (headers.cookie?.split(/; */).includes(cookie)) return true;
  if (new URLSearchParams(url.split('?')[1]).get(KEY) !== key) return false;
  response.setHeader('set-cookie', `${cookie}; Path=/; HttpOnly; SameSite=Strict`);
  return true;
}

async function serveStatic(
  rootDir: string,
  { method, url = '/' }: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  if (method !== 'GET' && method !== 'HEAD') {
    response.writeHead(405, { allow: 'GET, HEAD' }).end('Method not allowed');
    return;
  }
  const found = await resolveStaticPreviewFile(rootDir, url);
  if (found.status !== 200) {
    response.writeHead(found.status).end(REFUSALS[found.status]);
    return;
  }
  response.writeHead(200, {
    'content-type': MIME[extname(found.file).toLowerCase()] ?? 'application/octet-stream',
    'x-content-type-options': 'nosniff',
    'referrer-policy': 'no-referrer',
    'cache-control': 'no-store',
  });
  if (method === 'HEAD') {
    response.end();
    return;
  }
  const file = createReadStream(found.file);
  file.once('error', () => response.destroy());
  // Whoever goes away in the middle leaves no file open.
  response.once('close', () => file.destroy());
  file.pipe(response);
}
