/*
 * Starts one server with simple routes and talks to it through plain clients, which can send
 * whatever host, cookie and origin a case needs. The body tells which route replied: `secret`
 * comes from the application's answer and `card` from the splash. The server and the mocked
 * renewal of cookies are shared by the tests.
 */
import { once } from 'node:events';
import { request } from 'node:http';
import { connect } from 'node:net';
import { text } from 'node:stream/consumers';

import { beforeAll, expect, it, vi } from 'vitest';
import { WebSocket } from 'ws';

import { APP_ORIGIN } from '#shared/page-address';

import { createWindowSockets } from '../window-sockets';
import { type LoopbackServer, startLoopbackServer } from './loopback-server';

const nobody = () => {
  throw new Error('Nobody sends a command here.');
};
const sockets = createWindowSockets(nobody);
/**
 * Opened only for its address, whose path a socket has to know to get in.
 */
const window = sockets.open({ origin: () => APP_ORIGIN, sender: nobody });
const renewCookies = vi.fn<() => Promise<void>>(async () => {});
let server: LoopbackServer;
beforeAll(async () => {
  const answer = async () => new Response('secret');
  const routes = { splash: 'card', answer, connect: sockets.connect, renewCookies };
  server = await startLoopbackServer(routes);
});

const host = 'app.orvane.localhost';
const preview = 'preview.orvane-canvas.orvane.localhost';
/**
 * A function, because the server and its cookie exist only after `beforeAll`. The other cookie in
 * front makes the server look for its own among several.
 */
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
  { from: 'a page of another site', headers: { site: 'cross-site' }, status: 403 },
  { from: 'a program that is no browser', headers: {}, status: 403 },
  {
    from: 'a browser with another cookie',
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
  // The headers of the case come last, so its host or cookie replaces the usual one.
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

it('lets a browser that has forgotten its cookie ask again', async () => {
  renewCookies.mockClear();
  const headers = { host, 'sec-fetch-site': 'none' };
  // Taken as a relative address, a path with two slashes in front would name another host. The
  // redirect therefore has to spell out its own host before it.
  const sent = request({ port: server.port, path: '//evil.test/?a=b', headers });
  const [response] = await once(sent.end(), 'response');
  expect([response.statusCode, response.headers.location]).toEqual([
    307,
    `http://${host}//evil.test/?a=b`,
  ]);
  expect(renewCookies).toHaveBeenCalledOnce();
});

it('shows the splash before the browser has its cookie', async () => {
  // Neither a cookie nor a `sec-fetch-site` header goes along, and the card has to come all the
  // same.
  const sent = request({ port: server.port, path: '/splash/?theme=x', headers: { host } });
  const [response] = await once(sent.end(), 'response');
  expect(await text(response)).toBe('card');
});

it('tells when cookies of other pages leave no room for its own', async () => {
  // Headers of this size are more than the server takes, so the client gets an error and no
  // response.
  const headers = { host, cookie: `${cookie()}; other=${'x'.repeat(700_000)}` };
  const sent = request({ port: server.port, headers });
  await once(sent.end(), 'error');
  expect(renewCookies).toHaveBeenCalled();
});

it('answers its own browser while others hold connections open', async () => {
  const others = Array.from({ length: 100 }, () => connect(server.port, '127.0.0.1'));
  // Connections that the server drops may report an error, and in Node an `error` event without a
  // listener is thrown.
  others.forEach((socket) => socket.on('error', () => {}));
  await Promise.all(others.map((socket) => once(socket, 'connect')));
  const headers = { host, cookie: cookie(), 'sec-fetch-site': 'none' };
  const [response] = await once(request({ port: server.port, headers }).end(), 'response');
  expect(response.statusCode).toBe(200);
  // Fewer than 40 of the 100 silent connections may remain, so the server has to close at least 61
  // by itself.
  await expect.poll(() => others.filter(({ destroyed }) => !destroyed).length).toBeLessThan(40);
  others.forEach((socket) => socket.destroy());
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
  // A case with a path of its own replaces the one from the window's address, which leaves the
  // secret out.
  const address = `ws://127.0.0.1:${server.port}${path ?? new URL(window.address).pathname}`;
  const socket = new WebSocket(address, { origin, headers: { host, ...others } });
  // A refused handshake raises `error`, which makes `once` reject and turns into false here.
  const opens = once(socket, 'open').then(
    () => true,
    () => false,
  );
  expect(await opens).toBe(connects);
  socket.terminate();
});
