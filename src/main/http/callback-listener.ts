/*
 * Runs a small HTTP server on the loopback address that receives the browser when a provider
 * redirects it back. The server listens before the redirect address is returned, since the system
 * picks the port. The full URL of a GET request goes to the caller's callback, and the browser
 * waits for its outcome: the success page if it resolves, an error page if it rejects. The server
 * goes on answering until the caller closes it.
 */
import { createServer, type Server, type ServerResponse } from 'node:http';

import { messageOf } from '#shared/errors';

export const CALLBACK_HOST = '127.0.0.1';
export const CALLBACK_PATH = '/oauth/callback';

export interface CallbackListener {
  readonly redirectUri: string;
  /** An answer that is being written still reaches the browser. */
  close(): void;
}

/** Where the browser comes back to, and what it shows when all went well. */
export interface CallbackPage {
  readonly path: string;
  readonly title: string;
  readonly message: string;
}

const CONNECTOR_PAGE: CallbackPage = {
  path: CALLBACK_PATH,
  title: 'Connection complete',
  message: 'Orvane securely connected the integration. You can close this window.',
};

/** Waits on this machine for the browser to come back from a provider. */
export async function listenForCallback(
  onCallback: (url: string) => Promise<unknown>,
  onFailure: () => void,
  page = CONNECTOR_PAGE,
): Promise<CallbackListener> {
  const server = createServer((request, response) => {
    // Being async, this turns a thrown error into a rejection, so a wrong method and a failed
    // callback both end in the 400 page.
    const answer = async () => {
      if (request.method !== 'GET') throw new Error('OAuth callback must use GET.');
      // A request carries only path and query, such as /oauth/callback?code=abc, so host and port
      // are added here. A URL that cannot be parsed reaches the callback as an empty string.
      const url = URL.parse(request.url ?? '', `http://${CALLBACK_HOST}:${portOf(server)}`);
      await onCallback(url?.href ?? '');
    };
    answer().then(
      () => sendPage(response, 200, page),
      (error: unknown) =>
        sendPage(response, 400, {
          title: 'Connection not completed',
          message: messageOf(error) || 'Return to Orvane and try again.',
        }),
    );
  });
  // Until the server listens, an error rejects the start.
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(0, CALLBACK_HOST, resolve);
  });
  // From here on errors go to the caller. The earlier handler may still fire once, but rejecting a
  // settled promise does nothing.
  server.on('error', onFailure);
  const port = portOf(server);
  return {
    redirectUri: `http://${CALLBACK_HOST}:${port}${page.path}`,
    // Takes no new connections, but lets open ones finish.
    close: () => void server.close(),
  };
}

/**
 * The address is null while the server is not listening, so this works only between start and
 * close.
 */
function portOf(server: Server): number {
  const address = server.address();
  if (address && typeof address === 'object') return address.port;
  throw new Error('OAuth callback listener did not expose a loopback port.');
}

const ENTITIES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  "'": '&#39;',
  '"': '&quot;',
};
/**
 * One pass over the text, so the ampersand of a new entity is not escaped again: "<b>" becomes
 * "&lt;b&gt;". Error messages can hold such characters.
 */
const escaped = (text: string) =>
  text.replace(/[&<>'"]/g, (character) => ENTITIES[character] ?? '');

function sendPage(
  response: ServerResponse,
  status: number,
  { title, message }: { readonly title: string; readonly message: string },
): void {
  response.writeHead(status, {
    'content-type': 'text/html; charset=utf-8',
    'cache-control': 'no-store',
    'x-content-type-options': 'nosniff',
    'referrer-policy': 'no-referrer',
    // The browser keeps no connection open, so that the listener can end.
    connection: 'close',
  });
  // The content policy allows inline styles and nothing else, so a script, image or font added to
  // this page would not load.
  response.end(`<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta http-equiv="content-security-policy" content="default-src 'none'; style-src 'unsafe-inline'">
<title>${escaped(title)}</title>
<style>
:root { color-scheme: light dark; }
body { display: grid; min-height: 100vh; margin: 0; place-items: center; font: 16px/1.5 system-ui, sans-serif; background: light-dark(#f4f4f6, #131316); color: light-dark(#1c1c21, #ececf1); }
main { max-width: 26rem; margin: 1rem; padding: 2rem; border-radius: 1rem; text-align: center; background: light-dark(#fff, #1e1e23); box-shadow: 0 8px 32px rgb(0 0 0 / 12%); }
h1 { margin: 0 0 .5rem; font-size: 1.25rem; }
p { margin: 0; overflow-wrap: anywhere; }
</style>
</head>
<body><main><h1>${escaped(title)}</h1><p>${escaped(message)}</p></main></body>
</html>
`);
}
