/*
 * Serves the areas of the cloud service over HTTP on loopback. createAreas wires the areas
 * together, and startCloudServer turns their route names into patterns. A request is read in full,
 * recorded in calls and offered to intercept before the first matching route handles it; replies
 * and errors alike end in send. The areas are part of the returned server, so tests can reach
 * their state directly.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';

import { createAccounts } from './accounts';
import { createApprovals } from './approvals';
import { json, Refusal, type CloudRequest, type Handler, type Reply } from './area';
import { createMarketplace } from './marketplace';
import { createRelay } from './relay';
import { createSupport } from './support';
import { createSync } from './sync';

export interface CloudServerOptions {
  /** Without it a free one is taken. */
  readonly port?: number;
  readonly onCall?: (call: CloudCall) => void;
}

export interface CloudCall extends CloudRequest {
  /** "POST /api/v1/desktop/token", without the query. */
  readonly name: string;
}

/** The areas by name: each new one has its line here. */
function createAreas() {
  // The order matters, since later areas take earlier ones. They must share these instances, or a
  // credential issued by accounts would be unknown to the relay.
  const accounts = createAccounts();
  const relay = createRelay(accounts);
  return {
    accounts,
    sync: createSync(accounts),
    marketplace: createMarketplace(accounts),
    support: createSupport(relay),
    relay,
    approvals: createApprovals(relay),
  };
}

export type CloudServer = ReturnType<typeof createAreas> & {
  /** The value of `ORVANE_API_BASE_URL`. */
  readonly address: string;
  /** Every request so far. */
  readonly calls: readonly CloudCall[];
  /** Comes before each answer: it can take its time, or answer itself. Nothing lets the call pass. */
  intercept: ((call: CloudCall) => Reply | undefined | Promise<Reply | undefined>) | undefined;
  stop(): void;
};

/** Orvane's cloud service on loopback, with all of its memory in this process. */
export async function startCloudServer({
  port = 0,
  onCall,
}: CloudServerOptions = {}): Promise<CloudServer> {
  const areas = createAreas();
  const routes = Object.values(areas).flatMap((area) =>
    Object.entries<Handler>(area.routes).map(([route, handler]) => ({
      pattern: patternOf(route),
      handler,
    })),
  );
  const calls: CloudCall[] = [];

  const answer = async (request: IncomingMessage): Promise<Reply> => {
    const { method = '', headers } = request;
    const url = new URL(request.url ?? '/', `http://${headers.host}`);
    const name = `${method} ${url.pathname}`;
    const bytes = await buffer(request);
    // The first match in the order of areas and their routes wins, so a fixed path has to stand
    // before a pattern that would take it too.
    const found = routes
      .map(({ pattern, handler }) => ({ match: pattern.exec(name), handler }))
      .find(({ match }) => match);
    const params = Object.fromEntries(
      Object.entries(found?.match?.groups ?? {}).map(([key, text]) => [
        key,
        decodeURIComponent(text),
      ]),
    );
    const call = { name, method, url, headers, params, bytes, body: readJson(bytes) };
    // Recorded before anything can answer or throw, so refused, broken and unknown calls are in
    // the list as well.
    calls.push(call);
    onCall?.(call);
    // Looked up on the server at each call, so a test can set or clear it while the server runs.
    const intercepted = await server.intercept?.(call);
    if (intercepted) return intercepted;
    if (found) return found.handler(call);
    // The address itself answers whoever asks whether Orvane is online.
    if (method === 'HEAD') return {};
    throw new Refusal(404, `Nothing answers ${name}`);
  };

  const listener = createServer((request, response) => {
    answer(request)
      .catch((error: unknown) => {
        // Anything thrown that is not a Refusal becomes a 500 and is printed; the message goes to
        // the caller in both cases.
        const status = error instanceof Refusal ? error.status : 500;
        if (status === 500) console.error(error);
        const message = error instanceof Error ? error.message : String(error);
        return json({ success: false, message, data: null }, status);
      })
      .then((reply) => send(response, reply), console.error);
  });
  // With port 0 the system picks the port, which is known only once listening has begun, so the
  // address below depends on this wait.
  await new Promise<void>((resolve) => listener.listen(port, '127.0.0.1', resolve));

  const server: CloudServer = {
    ...areas,
    address: `http://127.0.0.1:${(listener.address() as AddressInfo).port}`,
    calls,
    intercept: undefined,
    stop() {
      listener.close();
      // Closing the listener leaves connections with a request in progress open, such as one that
      // intercept holds back; this ends them too.
      listener.closeAllConnections();
    },
  };
  return server;
}

function send(response: ServerResponse, reply: Reply): void {
  if (reply === 'break') response.destroy();
  else response.writeHead(reply.status ?? 200, reply.headers).end(reply.body);
}

/** "/items/:id" takes one segment for `id`. */
const patternOf = (route: string) =>
  new RegExp(`^${route.replaceAll('.', '\\.').replace(/:(\w+)/g, '(?<$1>[^/]+)')}$`);

function readJson(bytes: Buffer): Record<string, unknown> {
  try {
    // Object turns null into an empty object and wraps a bare number or string, so handlers can
    // read fields from the result. An empty body is not valid JSON and ends in the catch.
    return Object(JSON.parse(bytes.toString()));
  } catch {
    return {};
  }
}
