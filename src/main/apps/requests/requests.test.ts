/*
 * Runs the HTTP action, the Swagger reader and the catalog pictures against a real server on the
 * loopback address. Known paths get a fixed answer from a table, and other paths echo the request
 * as JSON, so that a test can see what was sent. The server notes each URL in `asked`, which a
 * test empties before it counts requests.
 */
import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';

import { afterAll, beforeAll, expect, it } from 'vitest';

import type { HttpActionRequest } from '#shared/records/http-action';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { settingsRepo } from '../../database/repos/settings-repo';
import { policyService } from '../../policy/policy-service';
import { fetchCatalogImage } from '../catalogs/catalog-image-service';
import { allowCatalogAddress } from './app-reach';
import { runAppHttpRequest } from './http-action';
import { readSwaggerJson } from './read-swagger';

useTemporaryDatabase();

/** How the server answers at each path. */
const ANSWERS: Readonly<Record<string, [status: number, headers: object, body?: string | Buffer]>> =
  {
    '/picture': [200, { 'content-type': 'Image/PNG; q=1' }, 'abc'],
    '/page': [200, { 'content-type': 'text/html' }, '<p>'],
    '/large': [200, { 'content-type': 'image/png' }, Buffer.alloc(2_000_001)],
    '/inside': [302, { location: 'http://169.254.169.254/latest/meta-data' }],
    '/gone': [404, {}],
    '/failed': [500, {}, `<p>\n  Out of   order${' '.repeat(600)}x`],
    '/api': [200, { 'content-type': 'application/json' }, '{"openapi":"3.1.0"}'],
    '/yaml': [200, { 'content-type': 'application/yaml' }, 'openapi: 3.1.0'],
  };

/**
 * Shared by all tests in the file, in the order in which requests arrive.
 */
let asked: string[] = [];
const answer: RequestListener = async (request, response) => {
  const { method, url = '', headers } = request;
  asked.push(url);
  const path = url.split('?')[0] ?? '';
  const [status, given, body] = ANSWERS[path] ?? [200, {}, undefined];
  response.writeHead(status, { ...given });
  const said = { method, url, type: headers['content-type'], key: headers['x-key'] };
  // A path outside the table has status 200 and no body, so it gets the echo. "/gone" has no body
  // either, but its 404 leads to an empty answer.
  response.end(
    body ?? (status === 200 ? JSON.stringify({ ...said, body: await text(request) }) : ''),
  );
};
const server = createServer(answer);
let origin = '';
beforeAll(async () => {
  // Port 0 lets the system choose a free port, so `origin` is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => void server.close());

it('fetches a picture once', async () => {
  asked = [];
  const dataUrl = `data:image/png;base64,${Buffer.from('abc').toString('base64')}`;
  // The spaces around the address do not make it another picture: the second call is answered
  // without a request. "Image/PNG; q=1" ends up as plain "image/png" in the data URL.
  expect(await fetchCatalogImage(` ${origin}/picture `)).toEqual({ dataUrl });
  expect(await fetchCatalogImage(`${origin}/picture`)).toEqual({ dataUrl });
  expect(asked).toEqual(['/picture']);
  // Another query is another address on the same origin, and the policy list still holds one
  // entry.
  await fetchCatalogImage(`${origin}/picture?2`);
  expect(policyService.list()).toHaveLength(1);
});

// Each case passes a function, because the table is built before `origin` has its value. For
// "/failed" the message quotes the first 500 characters with their spaces collapsed, so the "x"
// behind 600 spaces is gone.
it.each<[what: string, read: () => Promise<unknown>, message: string]>([
  [
    'a picture that leads to the inside of the machine',
    () => fetchCatalogImage(`${origin}/inside`),
    'Catalog image URL redirect may not target a link-local address (169.254.x.x).',
  ],
  [
    'a picture that is too large',
    () => fetchCatalogImage(`${origin}/large`),
    'Catalog image is larger than the 2 MB limit.',
  ],
  [
    'a picture that is none',
    () => fetchCatalogImage(`${origin}/page`),
    'Catalog image is not an image (content type: text/html).',
  ],
  [
    'a picture that is gone',
    () => fetchCatalogImage(`${origin}/gone`),
    'Catalog image request failed with 404 Not Found.',
  ],
  [
    'a file as a picture',
    () => fetchCatalogImage('file:///etc/passwd'),
    'Catalog image URL must use HTTP or HTTPS.',
  ],
  [
    'a description in YAML',
    () => readSwaggerJson(`${origin}/yaml`),
    'Swagger document must be JSON OpenAPI/Swagger.',
  ],
  [
    'a description that is a picture',
    () => readSwaggerJson(`${origin}/picture`),
    'Swagger response is not a JSON or text document.',
  ],
  [
    'an error without words',
    () => runAppHttpRequest({ url: `${origin}/gone`, method: 'GET' }),
    'HTTP action failed with 404 Not Found',
  ],
  [
    'an error',
    () => runAppHttpRequest({ url: `${origin}/failed`, method: 'POST' }),
    'HTTP action failed with 500 Internal Server Error: <p> Out of order',
  ],
])('refuses %s', async (_what, read, message) => {
  // Compares the whole message, where `toThrow` with a string would accept a part of it.
  await expect(read()).rejects.toHaveProperty('message', message);
});

it('asks before the catalog of an installed app reaches this machine', async () => {
  // A receipt for A1 is what makes `catalogReach` treat the app as one from the marketplace.
  const receipt = {
    itemId: 'M1',
    type: 'APP',
    resourceId: 'A1',
    contentSha256: 'a'.repeat(64),
    installedAt: new Date().toISOString(),
  };
  settingsRepo.set('marketplace.public.installations.v1', JSON.stringify([receipt]));
  const request = { url: `${origin}/refund`, method: 'POST' } as const;
  asked = [];
  const sent = runAppHttpRequest({ ...request, catalogOf: 'A1' });
  await expect(sent).rejects.toMatchObject({ code: 'APP_ADDRESS_NOT_ALLOWED' });
  const picture = fetchCatalogImage(`${origin}/picture?3`, undefined, 'A1');
  await expect(picture).rejects.toThrow('wants to reach');
  // Both refusals came before anything was sent.
  expect(asked).toEqual([]);
  // The app "own" has no receipt, so its request reaches this machine without a question.
  await runAppHttpRequest({ ...request, catalogOf: 'own' });
  // Permission is kept by origin, so allowing "/other" opens "/refund" too.
  allowCatalogAddress('A1', `${origin}/other`);
  await runAppHttpRequest({ ...request, catalogOf: 'A1' });
  expect(asked).toEqual(['/refund', '/refund']);
});

it('reads the description of an API', async () => {
  expect(await readSwaggerJson(`${origin}/api`)).toEqual({ openapi: '3.1.0' });
});

// Names of parameters and headers are trimmed and blank ones dropped, a GET loses its body, and a
// content type that was given is not replaced by the JSON default.
it.each<[request: Partial<HttpActionRequest>, received: object]>([
  [
    { params: { ' q ': 'a b', ' ': 'x' }, headers: { ' X-Key ': '1', ' ': 'x' }, body: '{}' },
    { method: 'GET', url: '/?page=1&q=a+b', key: '1', body: '' },
  ],
  [
    { method: 'POST', body: ' {} ' },
    { type: 'application/json', body: ' {} ' },
  ],
  [{ method: 'PUT', body: 'a', headers: { 'Content-Type': 'text/plain' } }, { type: 'text/plain' }],
])('sends the request %j', async (request, received) => {
  // The "q" in this URL is there to be replaced by the first case, while "page" has to survive.
  const sent = { url: `${origin}/?page=1&q=old`, method: 'GET', ...request } as const;
  expect((await runAppHttpRequest(sent)).json).toMatchObject(received);
});
