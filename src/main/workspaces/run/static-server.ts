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

/** Serves the files of a folder to this machine. Resolves once it listens. */
export function startStaticServer(rootDir: string, port: number): Promise<Server> {
  const { promise, resolve, reject } = Promise.withResolvers<Server>();
  const server = createServer((request, response) => void serveStatic(rootDir, request, response));
  // Also later ones, which concern single connections.
  server.on('error', reject);
  server.listen(port, '127.0.0.1', () => resolve(server));
  return promise;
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
