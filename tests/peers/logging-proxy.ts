import { createServer } from 'node:http';
import { connect, type AddressInfo } from 'node:net';

export interface LoggingProxy {
  readonly url: string;
  /** What it was asked for, in order: "GET http://example.org/" or "CONNECT example.org:443". */
  readonly requests: string[];
  stop(): void;
}

/**
 * A web proxy on loopback that writes down what passes and lets nothing out: it answers plain
 * requests itself with "through the proxy", and refuses tunnels. Those to one of the `hosts` lead to
 * a port of this machine.
 */
export async function startLoggingProxy(
  hosts: Readonly<Record<string, number>> = {},
): Promise<LoggingProxy> {
  const requests: string[] = [];
  const server = createServer((request, response) => {
    requests.push(`${request.method} ${request.url}`);
    response.end('through the proxy');
  });
  server.on('connect', (request, socket) => {
    requests.push(`CONNECT ${request.url}`);
    const port = hosts[String(request.url)];
    if (port === undefined) {
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
      return;
    }
    const server = connect(port, '127.0.0.1', () => {
      socket.write('HTTP/1.1 200 Connection established\r\n\r\n');
      server.pipe(socket).pipe(server);
    });
    // Each side learns of the other's end by its own connection.
    server.on('error', () => socket.destroy());
    socket.on('error', () => server.destroy());
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    stop() {
      server.close();
      server.closeAllConnections();
    },
  };
}
