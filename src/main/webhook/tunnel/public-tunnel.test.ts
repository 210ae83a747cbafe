import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import * as outbound from '#node/network/outbound-fetch';

import { startTunnelService, type TunnelService } from '../../../../tests/peers/tunnel-service';
import { PublicTunnel } from './public-tunnel';

const REQUEST = 'GET / HTTP/1.1\r\nHost: x\r\nConnection: close\r\n\r\n';
const NOT_FOUND = '{"ok":false,"error":"Not found"}';

const local = createServer((_, response) => response.writeHead(404).end(NOT_FOUND));
const listener = { start: async () => true, isRunning: () => true };

let service: TunnelService;
let tunnel: PublicTunnel;
let port: number;

beforeEach(async () => {
  service = await startTunnelService();
  await new Promise<void>((resolve) => local.listen(0, '127.0.0.1', resolve));
  ({ port } = local.address() as AddressInfo);
  tunnel = new PublicTunnel(service.origin, listener);
});
afterEach(() => {
  tunnel.stop();
  service.stop();
  local.close();
  local.closeAllConnections();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

/** Answers what goes to the public address; the rest takes the network. */
function answerPublicly(answer: () => Response) {
  const { orvaneFetch } = outbound;
  vi.spyOn(outbound, 'orvaneFetch').mockImplementation(async (url, init) =>
    String(url).includes('tunnel.example') ? answer() : orvaneFetch(url, init),
  );
}

test('carries requests to the listener, one after the other, until it is stopped', async () => {
  const opened = await Promise.all([tunnel.start(port, 'mine'), tunnel.start(port, 'mine')]);
  expect(opened[1]).toMatchObject({ status: 'on', url: 'https://mine.tunnel.example' });
  expect(service.handshakes).toEqual(['/mine']);
  for (let request = 0; request < 3; request++) {
    await vi.waitFor(() => expect(service.waiting).not.toEqual([]), 5000);
    expect(await service.request(REQUEST)).toContain(NOT_FOUND);
  }
  expect(tunnel.stop()).toEqual({ status: 'off', url: null, error: null, reclaiming: false });
  await vi.waitFor(() => expect(service.waiting).toEqual([]));
});

test('is not public after it was stopped while it opened', async () => {
  let answer = () => {};
  const held = new Promise<undefined>((resolve) => (answer = () => resolve(undefined)));
  service.onHandshake = () => held;
  const start = tunnel.start(port, 'mine');
  await vi.waitFor(() => expect(service.handshakes).toHaveLength(1));
  tunnel.stop();
  answer();
  expect((await start).status).toBe('off');
  service.onHandshake = () => undefined;
  expect((await tunnel.start(port, 'next')).url).toBe('https://next.tunnel.example');
  await vi.waitFor(() => expect(service.waiting).toHaveLength(2));
});

test('never makes another program public', async () => {
  const start = vi.spyOn(listener, 'start').mockResolvedValue(false);
  const { status, error } = await tunnel.start(port);
  expect([status, error]).toEqual(['starting', expect.stringContaining(`uses port ${port}`)]);
  expect(service.handshakes).toEqual([]);
  expect(tunnel.cancelReconnect()).toMatchObject({ status: 'error', error });

  start.mockResolvedValue(true);
  await tunnel.start(port);
  vi.spyOn(listener, 'isRunning').mockReturnValue(false);
  expect(await service.request(REQUEST)).toBe('');
});

test('opens anew when somebody else answers at its address twice, and tells another address', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'setTimeout', 'clearInterval', 'clearTimeout'] });
  let isOurs = true;
  const answer = vi.fn(() =>
    isOurs
      ? new Response(NOT_FOUND, { status: 404 })
      : new Response('No such tunnel', { status: 404 }),
  );
  answerPublicly(answer);
  await tunnel.start(port, 'mine');
  const ping = async () => {
    const before = answer.mock.calls.length;
    await vi.advanceTimersByTimeAsync(60_000);
    expect(answer.mock.calls.length).toBe(before + 1);
  };
  await ping();
  isOurs = false;
  await ping();
  expect(tunnel.status().status).toBe('on');
  await ping();
  expect(tunnel.status()).toMatchObject({ status: 'starting', url: null });
  const other = 'https://other.tunnel.example';
  service.onHandshake = () => ({ url: other });
  const changed = vi.fn();
  tunnel.setOnUrlChanged(changed);
  await vi.advanceTimersByTimeAsync(4000);
  await vi.waitFor(() => expect(tunnel.status().status).toBe('on'));
  expect(service.handshakes).toEqual(['/mine', '/mine']);
  await vi.waitFor(() => expect(changed.mock.calls).toEqual([[other]]));
});

test('gets its usual address back once that is free, and says so', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  let isTaken = true;
  service.onHandshake = () => (isTaken ? { url: 'https://other.tunnel.example' } : undefined);
  const changed = vi.fn();
  tunnel.setOnUrlChanged(changed);
  expect(await tunnel.start(port, 'mine')).toMatchObject({ status: 'on', reclaiming: true });
  vi.advanceTimersByTime(20_000);
  await vi.waitFor(() => expect(service.handshakes).toHaveLength(2));
  isTaken = false;
  await vi.waitFor(() => {
    vi.advanceTimersByTime(20_000);
    expect(tunnel.status().url).toBe('https://mine.tunnel.example');
  });
  expect(changed.mock.calls).toEqual([['https://mine.tunnel.example']]);
  expect(tunnel.status().reclaiming).toBe(false);
});
