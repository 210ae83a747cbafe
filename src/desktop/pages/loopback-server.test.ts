import { once } from 'node:events';
import { request } from 'node:http';
import { text } from 'node:stream/consumers';

import { beforeAll, expect, it } from 'vitest';
import { WebSocket } from 'ws';

import { APP_ORIGIN } from '#shared/page-address';

import { createWindowSockets } from '../window-sockets';
import { type LoopbackServer, startLoopbackServer } from './loopback-server';

const nobody = () => {
  throw new Error('Nobody sends a command here.');
};
const sockets = createWindowSockets(nobody);
const window = sockets.open({ origin: () => APP_ORIGIN, sender: nobody });
let server: LoopbackServer;
beforeAll(async () => {
  const answer = async () => new Response('secret');
  server = await startLoopbackServer({ answer, connect: sockets.connect });
});

const host = 'app.orvane.localhost';
const preview = 'preview.orvane-canvas.orvane.localhost';
const cookie = () => `other=1; ${server.cookie.name}=${server.cookie.value}`;

it.each([
  { from: 'a page of the application', headers: { site: 'same-origin' }, status: 200 },
  { from: 'the browser, sent there', headers: { site: 'none' }, status: 200 },
  {
    from: 'a preview, about a preview',
    headers: { site: 'same-site', host: preview },
    status: 200,
  },
  { from: 'a preview, about the screens', headers: { site: 'same-site' }, status: 403 },
  {
    from: 'a page of the application, for which others have left cookies',
    headers: { site: 'same-origin', cookie2: 'x'.repeat(700_000) },
    status: 200,
  },
  { from: 'a page of another site', headers: { site: 'cross-site' }, status: 403 },
  { from: 'a program that is no browser', headers: {}, status: 403 },
  {
    from: 'a browser without the cookie',
    headers: { site: 'none', cookie: 'orvane=x' },
    status: 403,
  },
  {
    from: 'another name for this machine',
    headers: { site: 'none', host: 'evil.test' },
    status: 403,
  },
])('answers $from with $status', async ({ headers, status }) => {
  const { site = '', ...others } = headers;
  const sent = request({
    port: server.port,
    headers: { host, cookie: cookie(), 'sec-fetch-site': site, ...others },
  });
  const [response] = await once(sent.end(), 'response');
  expect([response.statusCode, await text(response)]).toEqual([
    status,
    status === 200 ? 'secret' : '',
  ]);
});

it.each([
  { who: 'the page of the window', origin: APP_ORIGIN, connects: true },
  { who: 'another page that knows the secret', origin: 'http://evil.test', connects: false },
  {
    who: 'a page without the secret',
    origin: APP_ORIGIN,
    path: '/commands/guess',
    connects: false,
  },
  { who: 'a page by another name', origin: APP_ORIGIN, host: '127.0.0.1', connects: false },
])('lets $who open a socket: $connects', async ({ origin, path, connects, ...others }) => {
  const address = `ws://127.0.0.1:${server.port}${path ?? new URL(window.address).pathname}`;
  const socket = new WebSocket(address, { origin, headers: { host, ...others } });
  const opens = once(socket, 'open').then(
    () => true,
    () => false,
  );
  expect(await opens).toBe(connects);
  socket.terminate();
});
