import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

import { afterEach, expect, test, vi } from 'vitest';

import { describeNetworkFailure } from './network-failure';
import { safeOutboundFetch, type SafeOutboundOptions } from './safe-outbound-fetch';

const cleanUp: (() => void)[] = [];
afterEach(() => cleanUp.splice(0).forEach((run) => run()));

type Answer = (request: IncomingMessage, response: ServerResponse) => void;

/** A server on loopback that answers with the method, headers and body of what it received. */
async function serve(answers: Record<string, Answer> = {}): Promise<string> {
  const server = createServer((request, response) => {
    const answer = answers[request.url ?? ''];
    if (answer) return answer(request, response);
    const chunks: Buffer[] = [];
    request.on('data', (chunk) => chunks.push(chunk));
    request.on('end', () => {
      const body = Buffer.concat(chunks).toString();
      response.end(JSON.stringify({ method: request.method, headers: request.headers, body }));
    });
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  cleanUp.push(() => void (server.close(), server.closeAllConnections()));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

const redirect =
  (status: number, location: string): Answer =>
  (request, response) => {
    request.resume();
    response.writeHead(status, { location }).end('moved');
  };

interface Received {
  method: string;
  headers: Record<string, string>;
  body: string;
}

async function received(response: Response): Promise<Received> {
  return JSON.parse(await response.text());
}

const send = (url: string, init: RequestInit = {}, options: Partial<SafeOutboundOptions> = {}) =>
  safeOutboundFetch(url, init, { label: 'Token URL', ...options });

test.each([
  { status: 302, method: 'POST', next: 'GET', body: '' },
  { status: 303, method: 'PUT', next: 'GET', body: '' },
  { status: 302, method: 'PUT', next: 'PUT', body: 'a=1' },
  { status: 307, method: 'POST', next: 'POST', body: 'a=1' },
])('after $status a $method becomes a $next', async ({ status, method, next, body }) => {
  const origin = await serve({ '/old': redirect(status, '/new') });
  const headers = { 'content-type': 'text/plain' };
  const request = await received(await send(`${origin}/old`, { method, headers, body: 'a=1' }));
  expect(request).toMatchObject({ method: next, body });
  expect(request.headers['content-type']).toBe(body ? 'text/plain' : undefined);
});

test('repeats a streamed body after a 307', async () => {
  const origin = await serve({ '/old': redirect(307, '/new') });
  const body = new Blob(['once', ' only']).stream();
  const response = await send(`${origin}/old`, { method: 'POST', body, duplex: 'half' });
  expect(await received(response)).toMatchObject({ method: 'POST', body: 'once only' });
});

test('credentials stay at their origin, also when a redirect leads back', async () => {
  const home: Record<string, Answer> = {};
  const origin = await serve(home);
  const other = await serve({ '/over': redirect(302, `${origin}/back`) });
  home['/same'] = redirect(302, '/back');
  home['/away'] = redirect(302, `${other}/over`);
  const secrets = {
    authorization: 'Bearer 1',
    cookie: 'a=1',
    'x-api-key': '2',
    'x-auth-token': '3',
    'x-company': '4',
  };
  const headers = { ...secrets, accept: 'text/html', 'user-agent': 'Orvane' };
  const options = { isSensitiveHeader: (name: string) => name === 'x-company' };

  const atHome = await received(await send(`${origin}/same`, { headers }, options));
  expect(atHome.headers).toMatchObject(headers);
  const returned = await received(await send(`${origin}/away`, { headers }, options));
  expect(returned.headers).toMatchObject({ accept: 'text/html', 'user-agent': 'Orvane' });
  for (const name of Object.keys(secrets)) expect(returned.headers).not.toHaveProperty(name);
});

test('a redirect to a link-local address is refused, and nothing is sent there', async () => {
  const origin = await serve({
    '/old': redirect(302, 'http://169.254.169.254/latest/meta-data/'),
  });
  const sent = vi.fn((url: URL, init: RequestInit) => fetch(url, init));
  await expect(send(`${origin}/old`, {}, { fetchImpl: sent })).rejects.toThrow(
    'Token URL redirect may not target a link-local address (169.254.x.x).',
  );
  expect(sent.mock.calls.map(([url]) => url.href)).toEqual([`${origin}/old`]);
});

test.each([
  ['nowhere', {}, 'Token URL is not a valid absolute URL: nowhere'],
  ['ftp://example.org/', {}, 'Token URL must use http or https, got ftp.'],
  ['http://example.org/', { protocols: ['https:'] }, 'Token URL must use https, got http.'],
  [
    'https://me:hunter2@example.org/',
    {},
    'Token URL may not contain a user name or password. Send them in a header.',
  ],
  ['/file', {}, 'Token URL redirect must use http or https, got file.'],
  ['/loop', {}, 'Token URL exceeded the 5-redirect limit. Configure the final address directly.'],
  [
    '/loop',
    { maxRedirects: 0 },
    'Token URL answered with a redirect (HTTP 301 to ORIGIN), which this request does not follow. ' +
      'Configure the final address directly.',
  ],
  [
    '/broken',
    {},
    `Token URL answered HTTP 302 with an invalid redirect location: http://[${'x'.repeat(192)}`,
  ],
])('%s with %o fails', async (url, options, message) => {
  const origin = await serve({
    '/file': redirect(302, 'file:///etc/passwd'),
    '/loop': redirect(301, '/loop'),
    '/broken': redirect(302, `http://[${'x'.repeat(300)}`),
  });
  await expect(send(url.replace(/^\//, `${origin}/`), {}, options)).rejects.toThrow(
    new Error(message.replace('ORIGIN', origin)),
  );
});

test('a server that nobody reaches is told in a sentence', async () => {
  const failure = await send('http://nowhere.invalid/').catch((error: unknown) => error);
  expect(failure).toMatchObject({
    name: 'Error',
    message:
      'Token URL could not be reached at http://nowhere.invalid — the address could not be resolved (DNS) — check your network or VPN.',
  });
  expect(describeNetworkFailure(failure).code).toBe('dns');
});

test('a key that cannot be sent is not shown', async () => {
  const headers = { 'x-api-key': 'se\ncret' };
  await expect(send('http://127.0.0.1/', { headers })).rejects.toThrow(
    'A header of the request holds characters that cannot be sent',
  );
});

test('a redirect without a location is an answer', async () => {
  const origin = await serve({ '/old': (_, response) => response.writeHead(301).end('here') });
  const response = await send(`${origin}/old`);
  expect([response.status, await response.text()]).toEqual([301, 'here']);
});

test('an abort between two hops keeps the second from being sent', async () => {
  const sent = vi.fn(redirect(302, '/new'));
  const origin = await serve({ '/old': sent, '/new': sent });
  const controller = new AbortController();
  const beforeHop = (_url: URL, hop: number) => {
    if (hop === 1) controller.abort('enough');
  };
  await expect(
    send(`${origin}/old`, { signal: controller.signal }, { beforeHop }),
  ).rejects.toMatchObject({ name: 'AbortError', message: 'The request was cancelled.' });
  expect(sent).toHaveBeenCalledOnce();
});
