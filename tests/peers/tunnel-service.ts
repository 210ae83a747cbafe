import { createServer as createHttpServer } from 'node:http';
import { createServer, type AddressInfo, type Socket } from 'node:net';

export interface TunnelService {
  /** Where tunnels are asked for. */
  readonly origin: string;
  /** What was asked for, in order: "/orvane-1234" or "/?new". */
  readonly handshakes: string[];
  /** The connections that wait for a request. */
  readonly waiting: Socket[];
  /** Comes before each answer. What it returns is answered in place of a tunnel. */
  onHandshake: (path: string) => Promise<object | undefined> | object | undefined;
  /** Sends bytes down a tunnel, as if they came from outside, and returns all that comes back. */
  request(text: string): Promise<string>;
  stop(): void;
}

/** Gives out public addresses that nobody can call, and carries what a test sends to them. */
export async function startTunnelService(): Promise<TunnelService> {
  const waiting: Socket[] = [];
  const relay = createServer((socket) => {
    waiting.push(socket);
    socket.on('error', () => {});
    socket.on('close', () => void waiting.splice(waiting.indexOf(socket), 1));
  });
  await new Promise<void>((resolve) => relay.listen(0, '127.0.0.1', resolve));
  const { port } = relay.address() as AddressInfo;

  const service: TunnelService = {
    origin: '',
    handshakes: [],
    waiting,
    onHandshake: () => undefined,
    async request(text) {
      const socket = waiting.shift();
      if (!socket) throw new Error('No tunnel is open.');
      // It is in use now, so its end takes nothing out of the list.
      socket.removeAllListeners('close');
      socket.write(text);
      const chunks: Buffer[] = [];
      for await (const chunk of socket) chunks.push(chunk);
      return Buffer.concat(chunks).toString();
    },
    stop() {
      handshakes.close();
      handshakes.closeAllConnections();
      relay.close();
      waiting.forEach((socket) => socket.destroy());
    },
  };
  const handshakes = createHttpServer(async ({ url = '' }, response) => {
    service.handshakes.push(url);
    const subdomain = url === '/?new' ? `fresh-${service.handshakes.length}` : url.slice(1);
    const answer = (await service.onHandshake(url)) ?? {};
    const tunnel = { url: `https://${subdomain}.tunnel.example`, port, max_conn_count: 2 };
    response.end(JSON.stringify({ ...tunnel, ...answer }));
  });
  await new Promise<void>((resolve) => handshakes.listen(0, '127.0.0.1', resolve));
  const { port: handshakePort } = handshakes.address() as AddressInfo;
  return Object.assign(service, { origin: `http://127.0.0.1:${handshakePort}` });
}
