/*
 * Checks the connection probe and the discovery of OAuth addresses against one local server. The
 * last segment of a requested path sets the status it answers with, so /403 gives 403, and a
 * segment that is no number gives 200. Each request is noted in `received` together with its
 * credential.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';

import type { ApiEndpoint } from '#shared/records/api-endpoint';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { discoverOAuthEndpoints } from '../oauth/discover-endpoints';
import { probeApi } from './probe-api';

useTemporaryDatabase();

const received: string[] = [];
/**
 * The spaces around the first address must be trimmed, and of the 80 scopes only the first 50 are
 * kept.
 */
const METADATA = {
  authorization_endpoint: ' https://login.example/authorize ',
  token_endpoint: 'https://login.example/token',
  scopes_supported: Array.from({ length: 80 }, (_, index) => `scope-${index}`),
};
const server = createServer(({ url = '', headers }, response) => {
  // Trimming leaves the bare path when no credential was sent.
  received.push(`${url} ${headers.authorization ?? ''}`.trim());
  // This first document names no authorization endpoint, so discovery has to go on to the second
  // one.
  if (url === '/.well-known/oauth-authorization-server') response.end('{"token_endpoint": "x"}');
  else if (url === '/.well-known/openid-configuration') response.end(JSON.stringify(METADATA));
  else response.writeHead(Number(url.split('/').at(-1)) || 200).end();
});
let baseUrl = '';
beforeAll(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening');
  baseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
beforeEach(() => void (received.length = 0));
afterAll(() => void server.close());

const get = (path: string): ApiEndpoint => ({ id: path, name: '', method: 'GET', path });
const api = { authType: 'bearer' as const, endpoints: [] as ApiEndpoint[] };

test.each([
  ['/200', undefined, { authorized: true, status: 200 }, 'answered successfully.'],
  ['/401', undefined, { authorized: false, status: 401 }, 'requires a credential.'],
  ['/403', 'key', { authorized: false, status: 403 }, 'rejected this credential.'],
  ['/404', 'key', { authorized: true, status: 404 }, '"/404" was not found there.'],
  ['/500', 'key', { authorized: true, status: 500 }, '(500 Internal Server Error).'],
])('says what %s means for the user', async (path, credential, result, message) => {
  // The first two must be passed over: one needs a value for its path, the other leads to a
  // foreign origin. Only the third may be requested.
  const endpoints = [get('/pets/{id}'), get('https://elsewhere.example/'), get(path)];
  expect(await probeApi({ ...api, baseUrl, endpoints, credential })).toMatchObject({
    reachable: true,
    testedPath: path,
    ...result,
    message: expect.stringContaining(message),
  });
  expect(received).toEqual([credential ? `${path} Bearer ${credential}` : path]);
});

test('says why an API cannot be reached', async () => {
  // A blank address means that nothing was tested, hence no path, unlike the failed attempt below,
  // which reports "/".
  expect(await probeApi({ ...api, baseUrl: ' ' })).toMatchObject({ testedPath: null });
  expect(await probeApi({ ...api, baseUrl: 'http://127.0.0.1:2' })).toMatchObject({
    reachable: false,
    testedPath: '/',
    message: expect.stringContaining('nothing is listening at that address.'),
  });
});

test('finds where an API lets users sign in', async () => {
  expect(await discoverOAuthEndpoints(`${baseUrl}/v1`)).toEqual({
    authorizationUrl: 'https://login.example/authorize',
    tokenUrl: 'https://login.example/token',
    revocationUrl: null,
    scopesSupported: METADATA.scopes_supported.slice(0, 50),
    discoveredFrom: `${baseUrl}/.well-known/openid-configuration`,
  });
  // Text that is no URL gives null instead of an error.
  expect(await discoverOAuthEndpoints('example')).toBeNull();
});
