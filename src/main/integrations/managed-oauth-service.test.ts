/*
 * Drives the sign-in service against a local HTTPS server that plays the provider's token
 * endpoint. A proxy leads `accounts.example:443` to that server, so the configured addresses can
 * look like public ones. Tests queue answers in `prepared` and read the requests from `asked`,
 * while comeBack plays the browser that returns to the redirect address. Both arrays are shared by
 * the tests, so a queued answer has to be used up by the test that queued it.
 */
import { once } from 'node:events';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';

import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { installProxyDispatcher } from '#node/network/http-dispatcher';
import { oauthConnectedFromStatus } from '#shared/connectors/connector-status';

import { certificate } from '../../../tests/peers/localhost-certificate';
import { type LoggingProxy, startLoggingProxy } from '../../../tests/peers/logging-proxy';
import { trustLocalServers } from '../../../tests/peers/trust-local-servers';
import { useTemporaryDatabase } from '../database/database.fixture';
import { apiIntegrationRepo } from '../database/repos/api-integration-repo';
import { settingsRepo } from '../database/repos/settings-repo';
import { managedOAuthService } from './managed-oauth-service';

// Stands before the hooks below, because beforeEach already writes to the database.
useTemporaryDatabase();
trustLocalServers();

interface ProviderAnswer {
  readonly status?: number;
  readonly body?: unknown;
}

/** What the provider was asked, and what it answers next; with nothing prepared, fresh tokens. */
const asked: URLSearchParams[] = [];
/**
 * Taken from the front, one for each request. A promise in the queue holds the reply back until
 * the test resolves it.
 */
const prepared: (ProviderAnswer | Promise<ProviderAnswer>)[] = [];
/**
 * Grows with each request, even when a prepared body is sent instead, so no two generated tokens
 * are alike.
 */
let issued = 0;

const provider = createServer({ key: certificate, cert: certificate }, (request, response) => {
  void text(request).then(async (body) => {
    // Noted before the wait for the answer, so a test can see that a request has arrived while its
    // reply is still held back.
    asked.push(new URLSearchParams(body));
    const next = await prepared.shift();
    const tokens = {
      access_token: `access-${++issued}`,
      refresh_token: `refresh-${issued}`,
      expires_in: 3600,
    };
    // An answer may set just one of the two parts: `{}` means status 200 with fresh tokens.
    response.writeHead(next?.status ?? 200, { 'content-type': 'application/json' });
    response.end(JSON.stringify(next?.body ?? tokens));
  });
});
let proxy: LoggingProxy;

beforeAll(async () => {
  // Port 0 lets the system pick a free port, which is known once the server listens.
  await once(provider.listen(0, '127.0.0.1'), 'listening');
  const { port } = provider.address() as AddressInfo;
  proxy = await startLoggingProxy({ 'accounts.example:443': port });
  // The variables are set first, so that they are in place when the dispatcher is installed.
  vi.stubEnv('HTTPS_PROXY', proxy.url);
  vi.stubEnv('NO_PROXY', '127.0.0.1');
  await installProxyDispatcher();
});
afterAll(() => {
  proxy.stop();
  provider.close();
  // `close` alone would leave connections open that are still in use.
  provider.closeAllConnections();
});

const ID = 'AI1';
/**
 * `prompt` is given twice with different values, and `State` resembles the protocol's own
 * parameter. The first test checks what becomes of both.
 */
const CONFIG = {
  authorizationUrl: 'https://accounts.example/authorize?prompt=login',
  tokenUrl: 'https://accounts.example/token',
  clientId: 'orvane',
  clientSecret: 'hush',
  scopes: ['read', 'write'],
  extraAuthorizationParams: { State: 'mine', prompt: 'consent' },
};

beforeEach(() => {
  // Drops what the service holds in memory from the test before.
  managedOAuthService.shutdown();
  asked.length = 0;
  apiIntegrationRepo.upsert({
    id: ID,
    name: 'Mail',
    baseUrl: 'https://api.example',
    authType: 'oauth2',
  });
  // `configure` throws unless the integration exists with the type `oauth2`, so the upsert comes
  // first.
  managedOAuthService.configure(ID, CONFIG);
});

const status = () => managedOAuthService.status(ID);
const isConnected = () => oauthConnectedFromStatus(status());

/** What the browser does after the user agreed, or with another answer of the provider. */
async function comeBack(authorizationUrl: string, answer: Record<string, string> = { code: 'c' }) {
  const sent = new URL(authorizationUrl).searchParams;
  const url = new URL(sent.get('redirect_uri') ?? '');
  // `answer` is spread last and can replace the state. Passing one also replaces the default, so
  // no code is sent unless the answer has it.
  url.search = String(new URLSearchParams({ state: sent.get('state') ?? '', ...answer }));
  const page = await fetch(url);
  return { status: page.status, text: await page.text() };
}

/**
 * The tests use 30 seconds to make the next getAccessToken refresh; with 3600 it gives the token
 * `first` as it is.
 */
async function connect(lifeSeconds = 3600) {
  // Queued before the browser returns, since that return sets off the token request.
  prepared.push({
    body: { access_token: 'first', refresh_token: 'refresh-first', expires_in: lifeSeconds },
  });
  const { authorizationUrl } = await managedOAuthService.begin(ID);
  return comeBack(authorizationUrl);
}

test('signs in through the browser, and keeps the tokens encrypted', async () => {
  const { authorizationUrl } = await managedOAuthService.begin(ID);
  expect(status().state).toBe('connecting');
  const sent = Object.fromEntries(new URL(authorizationUrl).searchParams);
  expect(sent).toMatchObject({
    prompt: 'consent',
    response_type: 'code',
    scope: 'read write',
    code_challenge_method: 'S256',
  });
  // The extra parameter is left out, whereas `prompt` above replaced the value in the address.
  expect(sent).not.toHaveProperty('State');

  // Neither a stray request nor a stranger's ends the attempt.
  const origin = new URL(sent.redirect_uri ?? '').origin;
  expect((await fetch(`${origin}/favicon.ico`)).status).toBe(400);
  expect((await fetch(sent.redirect_uri ?? '', { method: 'POST' })).status).toBe(400);
  expect(await comeBack(authorizationUrl, { state: 'other' })).toMatchObject({
    text: expect.stringContaining('state is invalid'),
  });

  expect(await comeBack(authorizationUrl)).toMatchObject({
    status: 200,
    text: expect.stringContaining('Connection complete'),
  });
  // The first request that the provider got is this exchange, so the refused callbacks before it
  // asked for no tokens.
  expect(Object.fromEntries(asked[0] ?? [])).toMatchObject({
    grant_type: 'authorization_code',
    code: 'c',
    client_id: 'orvane',
    client_secret: 'hush',
    code_verifier: expect.stringMatching(/^[\w-]{64}$/),
  });
  expect(status()).toMatchObject({ state: 'connected', grantedScopes: ['read', 'write'] });
  const token = await managedOAuthService.getAccessToken(ID);
  // Neither the access token nor the client secret may appear in the stored settings or in the
  // status.
  expect(JSON.stringify([settingsRepo.all(), status()])).not.toMatch(`${token}|hush`);
});

test('makes one refresh for all who wait, and keeps a sign-in that only the network broke', async () => {
  await connect(30);
  // A server error says nothing about the grant. The refresh token is kept, and the next call can
  // try again.
  prepared.push({ status: 503, body: {} });
  await expect(managedOAuthService.getAccessToken(ID)).rejects.toThrow('(HTTP 503)');
  expect(status()).toMatchObject({ state: 'error', reconnectRequired: false });
  expect(isConnected()).toBe(true);

  // Both calls start before either is awaited, so the second finds the first one's refresh under
  // way.
  const both = [managedOAuthService.getAccessToken(ID), managedOAuthService.getAccessToken(ID)];
  const [one, other] = await Promise.all(both);
  expect(one).toBe(other);
  // Sign-in sends no refresh token, hence null. Then come the failed refresh and one refresh for
  // both callers; without sharing there would be four entries.
  expect(asked.map((body) => body.get('refresh_token'))).toEqual([
    null,
    'refresh-first',
    'refresh-first',
  ]);
  expect(status().state).toBe('connected');

  // The refresh above brought tokens for 3600 seconds, so a new short-lived sign-in is needed to
  // force another refresh.
  await connect(30);
  // The line break at the end must not reach the error message, which shows `Gone.`.
  const refusal = { error: 'invalid_grant', error_description: 'Gone.\n' };
  prepared.push({ status: 400, body: refusal });
  await expect(managedOAuthService.getAccessToken(ID)).rejects.toThrow(
    'OAuth token request failed (HTTP 400: invalid_grant — Gone.).',
  );
  expect(isConnected()).toBe(false);
});

test('a sign-in that nobody finished leaves the one that holds', async () => {
  await connect();
  const { authorizationUrl } = await managedOAuthService.begin(ID);
  expect(isConnected()).toBe(true);
  // The provider's error text is not repeated on the page, which names `provider_error` instead.
  const { text: page } = await comeBack(authorizationUrl, { error: '<b>' });
  expect(page).toContain('OAuth authorization was not completed (provider_error).');
  expect(status()).toMatchObject({ state: 'error', reconnectRequired: false });
  expect(isConnected()).toBe(true);
  expect(await managedOAuthService.getAccessToken(ID)).toBe('first');
});

test.each([
  ['revoked', () => managedOAuthService.revoke(ID)],
  ['removed', () => managedOAuthService.removeIntegration(ID)],
  ['for another client', () => managedOAuthService.configure(ID, { ...CONFIG, clientId: 'new' })],
])('tokens that come late stay out: %s', async (_name, end) => {
  // The short life makes the next call refresh, and the promise below keeps that refresh waiting.
  await connect(30);
  const { promise, resolve } = Promise.withResolvers<ProviderAnswer>();
  prepared.push(promise);
  // Caught at once, as the call may fail or succeed here; what counts is what is stored
  // afterwards.
  const late = managedOAuthService.getAccessToken(ID).catch(() => 'refused');
  // Sign-in and refresh make two requests. Waiting for the second makes sure that the refresh is
  // under way before the connection ends.
  await vi.waitFor(() => expect(asked).toHaveLength(2));
  // Not awaited yet: `revoke` waits for the running refresh, which cannot finish before `resolve`
  // is called.
  const ended = end();
  resolve({});
  await Promise.all([ended, late]);
  // The late answer did contain a refresh token, so its absence here shows that it was not stored.
  expect(status()).toMatchObject({ hasRefreshToken: false, lastRefreshAt: null });
});

test('secrets belong to the addresses that they were given for', async () => {
  await connect();
  // Without a secret in the input the stored one is kept, as long as the addresses stay the same.
  // New scopes do not end the connection either; the one not yet granted is reported as missing.
  const { clientSecret: _, ...without } = CONFIG;
  expect(managedOAuthService.configure(ID, { ...without, scopes: ['admin'] })).toMatchObject({
    state: 'connected',
    missingScopes: ['admin'],
    config: { hasClientSecret: true },
  });
  // An address on another host must not receive the old secret, so both the secret and the
  // connection go.
  const revocationUrl = 'https://elsewhere.example/revoke';
  expect(managedOAuthService.configure(ID, { ...without, revocationUrl })).toMatchObject({
    state: 'disconnected',
    config: { hasClientSecret: false },
  });
});

test.each([
  ['http://accounts.example/token', 'Token URL must use HTTPS.'],
  ['https://a:b@accounts.example', 'Token URL must not contain embedded credentials.'],
  ['https://accounts.example/#x', 'Token URL must not contain a URL fragment.'],
  ['https://[::ffff:127.0.0.1]/', 'Token URL must not target localhost or a link-local host.'],
  ['token', 'Token URL must be a valid HTTPS URL.'],
])('refuses %s', (tokenUrl, reason) => {
  expect(() => managedOAuthService.configure(ID, { ...CONFIG, tokenUrl })).toThrow(reason);
});
