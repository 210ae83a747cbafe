import { once } from 'node:events';
import { connect, isIPv6, type Socket } from 'node:net';
import { addAbortSignal } from 'node:stream';
import { connect as connectTls } from 'node:tls';

const MAX_PROXY_HEADER_BYTES = 32_768;
const HEADER_END = '\r\n\r\n';

/** A connected socket, straight or through a proxy. It is destroyed when the signal fires. */
export function connectRemoteSocket(
  host: string,
  port: number,
  proxy: string | null,
  signal: AbortSignal,
): Promise<Socket> {
  return proxy === null
    ? connected(connect({ host, port }), 'connect', signal)
    : connectThroughProxy(host, port, proxy, signal);
}

async function connectThroughProxy(
  host: string,
  port: number,
  proxy: string,
  signal: AbortSignal,
): Promise<Socket> {
  const url = URL.parse(proxy);
  if (!url) throw new Error('The configured proxy URL is invalid.');
  const scheme = url.protocol.slice(0, -1);
  if (scheme !== 'http' && scheme !== 'https') {
    throw new Error(
      `The configured ${scheme || 'unknown'} proxy cannot carry a tunnel connection.`,
    );
  }
  const proxyHost = bare(url.hostname);
  const socket =
    scheme === 'https'
      ? await connected(
          connectTls({
            host: proxyHost,
            port: Number(url.port || 443),
            // A certificate for an address is checked without a server name.
            ...(/[a-z]/i.test(proxyHost) && !isIPv6(proxyHost) && { servername: proxyHost }),
          }),
          'secureConnect',
          signal,
        )
      : await connected(
          connect({ host: proxyHost, port: Number(url.port || 80) }),
          'connect',
          signal,
        );
  try {
    socket.write(connectRequest(isIPv6(host) ? `[${host}]:${port}` : `${host}:${port}`, url));
    const status = /^HTTP\/\d(?:\.\d)?\s+(\d{3})/i.exec(await readHeader(socket))?.[1];
    if (status === '200') return socket;
    throw new Error(
      status === '407'
        ? 'The network proxy requires authentication before it can open the temporary tunnel.'
        : `The network proxy refused the temporary tunnel (HTTP ${status ?? 'unknown'}).`,
    );
  } catch (error) {
    socket.destroy();
    throw error;
  }
}

const bare = (host: string) => host.replace(/^\[|\]$/g, '');

function connectRequest(authority: string, { username, password }: URL): string {
  const login = `${decodeURIComponent(username)}:${decodeURIComponent(password)}`;
  const lines = [
    `CONNECT ${authority} HTTP/1.1`,
    `Host: ${authority}`,
    'Proxy-Connection: Keep-Alive',
    ...(login === ':'
      ? []
      : [`Proxy-Authorization: Basic ${Buffer.from(login).toString('base64')}`]),
  ];
  return `${lines.join('\r\n')}${HEADER_END}`;
}

/** What the proxy answers. Bytes behind it are put back; the socket is paused. */
function readHeader(socket: Socket): Promise<string> {
  return new Promise((resolve, reject) => {
    let reply = Buffer.alloc(0);
    const take = (chunk: Buffer): void => {
      reply = Buffer.concat([reply, chunk]);
      const end = reply.indexOf(HEADER_END);
      if (end < 0 && reply.length <= MAX_PROXY_HEADER_BYTES) return;
      socket.off('data', take).pause();
      if (end < 0 || end > MAX_PROXY_HEADER_BYTES) {
        return reject(new Error('The proxy returned an oversized CONNECT response.'));
      }
      const rest = reply.subarray(end + HEADER_END.length);
      if (rest.length > 0) socket.unshift(rest);
      resolve(reply.toString('latin1', 0, end));
    };
    socket.on('data', take).once('error', reject);
    socket.once('close', () => reject(new Error('The network proxy closed the connection.')));
  });
}

async function connected(socket: Socket, event: string, signal: AbortSignal): Promise<Socket> {
  // Also a socket that nobody holds yet can fail, and an error without a listener ends the process.
  socket.on('error', () => {});
  addAbortSignal(signal, socket);
  await once(socket, event);
  return socket;
}
