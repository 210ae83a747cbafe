import { once } from 'node:events';
import { createServer, type AddressInfo, type Socket } from 'node:net';

import { afterEach, expect, test } from 'vitest';

import { requestTunnelInfo } from './tunnel-handshake';
import { connectRemoteSocket } from './tunnel-sockets';

const end = new AbortController();
const servers: { close(): void }[] = [];
afterEach(() => servers.splice(0).forEach((server) => server.close()));

/** Answers the first bytes of each connection with a text. */
async function answering(text: string, received: string[] = []): Promise<number> {
  const server = createServer((socket: Socket) => {
    socket.on('error', () => {});
    socket.once('data', (chunk) => {
      received.push(chunk.toString());
      socket.write(text);
      if (!text.startsWith('HTTP/1.1 200 Connected')) socket.end();
    });
  });
  servers.push(server);
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return (server.address() as AddressInfo).port;
}

const http = (status: string, type: string, body: string) =>
  `HTTP/1.1 ${status}\r\nContent-Type: ${type}\r\nContent-Length: ${body.length}\r\n\r\n${body}`;

const ask = async (answer: string) =>
  requestTunnelInfo(`http://127.0.0.1:${await answering(answer)}`, undefined, end.signal);

const tunnelWith = (more: object) =>
  http('200 OK', 'application/json', JSON.stringify({ url: 'https://a.b', port: 9, ...more }));

test.each([
  [{ max_conn_count: 0 }, 1],
  [{ max_conn_count: 25 }, 10],
  [{ maxConnCount: '4' }, 4],
  [{ max_conn_count: 2.5 }, 1],
  [{}, 1],
])('keeps as many connections as %j asks for', async (more, connections) => {
  expect(await ask(tunnelWith(more))).toMatchObject({
    maxConnections: connections,
    remoteHost: '127.0.0.1',
  });
});

test.each([
  [tunnelWith({ url: 'http://a.b' }), /invalid tunnel connection details/],
  [tunnelWith({ port: 70_000 }), /invalid tunnel connection details/],
  [tunnelWith({ sharedTunnel: true }), /did not identify this tunnel/],
  [http('403 No', 'application/json', '{"message":"Not today."}'), /^Not today\.$/],
  [
    http('200 OK', 'text/html; charset=utf-8', '<h1>Hotel</h1> <p>Sign in'),
    /^Something on this network answered .* It replied with text\/html: "Hotel Sign in"\. Orvane/,
  ],
  [
    http('503 Busy', 'text/plain', 'busy'),
    /^The tunnel service returned HTTP 503 and no tunnel details\. It replied with text\/plain: "busy"/,
  ],
])('says what is wrong with %j', async (answer, problem) => {
  await expect(ask(answer)).rejects.toThrow(problem);
});

test('goes through a proxy, and loses nothing that comes right behind its answer', async () => {
  const received: string[] = [];
  const port = await answering('HTTP/1.1 200 Connected\r\n\r\nfirst', received);
  const proxy = `http://ada:p%40ss@127.0.0.1:${port}`;
  const socket = await connectRemoteSocket('tunnel.example', 4000, proxy, end.signal);
  const data = once(socket, 'data');
  socket.resume();
  expect(String((await data)[0])).toBe('first');
  socket.destroy();
  expect(received[0]?.split('\r\n')).toEqual([
    'CONNECT tunnel.example:4000 HTTP/1.1',
    'Host: tunnel.example:4000',
    'Proxy-Connection: Keep-Alive',
    `Proxy-Authorization: Basic ${btoa('ada:p@ss')}`,
    '',
    '',
  ]);
});

test('says why a proxy let nothing through', async () => {
  const through = async (answer: string) =>
    connectRemoteSocket('x', 1, `http://127.0.0.1:${await answering(answer)}`, end.signal);
  await expect(through('HTTP/1.1 407 Who?\r\n\r\n')).rejects.toThrow(/requires authentication/);
  await expect(through('HTTP/1.1 403 No\r\n\r\n')).rejects.toThrow(/\(HTTP 403\)/);
  await expect(through('x'.repeat(40_000))).rejects.toThrow(/oversized CONNECT response/);
  await expect(connectRemoteSocket('x', 1, 'socks5://y', end.signal)).rejects.toThrow(
    'The configured socks5 proxy cannot carry a tunnel connection.',
  );
});
