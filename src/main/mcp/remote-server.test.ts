/*
 * Drives the MCP manager through sign-in, token renewal, reconnection and durable tasks against
 * servers on this machine. Requests to api.example go through a logging proxy to a local HTTPS
 * front, which plays the sign-in provider itself, answers /stateless in process and forwards /mcp
 * to a spawned program once the bearer token fits. The front shares its token state with the
 * tests, so a test can make a token invalid, hold back an answer or look at what was asked. Before
 * each test one server is saved, and its id is used for the later changes and calls.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { request as forward, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import { type AddressInfo, createServer as createListener } from 'node:net';
import { pipeline } from 'node:stream';
import { text } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';

import { InMemoryTaskStore } from '@modelcontextprotocol/sdk/experimental/tasks';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { installProxyDispatcher } from '#node/network/http-dispatcher';

import { certificate } from '../../../tests/peers/localhost-certificate';
import { type LoggingProxy, startLoggingProxy } from '../../../tests/peers/logging-proxy';
import { trustLocalServers } from '../../../tests/peers/trust-local-servers';
import { useTemporaryDatabase } from '../database/database.fixture';
import { settingsRepo } from '../database/repos/settings-repo';
import { mcpManager } from './mcp-manager';
import { listDurableTasks } from './requests/durable-task-records';

useTemporaryDatabase();
trustLocalServers();
// Connections would otherwise reach into the next test, which saves a server of its own.
afterEach(() => mcpManager.disconnectAll());

const ORIGIN = 'https://api.example';
const everything = fileURLToPath(
  import.meta.resolve('@modelcontextprotocol/server-everything/dist/index.js'),
);

/** What the sign-in was asked, and what it answers next in place of fresh tokens. */
const asked: URLSearchParams[] = [];
/**
 * Promises and not plain objects, so that a test can keep a token request open until it resolves
 * the answer.
 */
const prepared: Promise<object>[] = [];
/**
 * Numbers the tokens across all tests: the first answer gives access-1 and refresh-1, the next
 * access-2 and refresh-2, so no two are alike.
 */
let issued = 0;
/** The one token that the server takes. */
let accepted = '';

const METADATA: Readonly<Record<string, object>> = {
  '/.well-known/oauth-protected-resource/mcp': {
    resource: `${ORIGIN}/mcp`,
    authorization_servers: [ORIGIN],
  },
  '/.well-known/oauth-authorization-server': {
    issuer: ORIGIN,
    authorization_endpoint: `${ORIGIN}/authorize`,
    token_endpoint: `${ORIGIN}/token`,
    revocation_endpoint: `${ORIGIN}/revoke`,
    response_types_supported: ['code'],
  },
};

/** Its tasks belong to no connection. */
const taskStore = new InMemoryTaskStore();

/**
 * Each request gets a server and a transport of its own. What lasts from one request to the next
 * is the shared task store, so a client that connects anew still finds its task.
 */
async function answerStateless(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const server = new McpServer(
    { name: 'durable', version: '1' },
    { capabilities: { tasks: { requests: { tools: { call: {} } } } }, taskStore },
  );
  server.experimental.tasks.registerToolTask(
    'dig',
    { execution: { taskSupport: 'optional' } },
    {
      // Nothing here finishes the task. It stays "working" until a test stores a result, and the
      // interval of 250 ms is the shortest that the task records accept, which keeps the polling
      // quick.
      async createTask({ taskStore: tasks }) {
        const task = await tasks.createTask({ ttl: null, pollInterval: 250 });
        return { task };
      },
      getTask: ({ taskId, taskStore: tasks }) => tasks.getTask(taskId),
      getTaskResult: ({ taskId, taskStore: tasks }) =>
        tasks.getTaskResult(taskId) as Promise<CallToolResult>,
    },
  );
  // Without a session id generator the transport keeps no session, so a later request need not
  // name one.
  const transport = new StreamableHTTPServerTransport({ sessionIdGenerator: undefined });
  response.on('close', () => void server.close());
  await server.connect(transport);
  await transport.handleRequest(request, response);
}

/**
 * The sign-in paths and /stateless are answered before the token is looked at, because a client
 * without a token has to reach them. Only /mcp asks for the bearer token.
 */
async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const { url = '', headers } = request;
  const reply = (status: number, body: object) =>
    response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
  if (METADATA[url]) return void reply(200, METADATA[url]);
  if (url === '/token') {
    // The request is noted before any prepared answer is awaited, so a test can see that it has
    // arrived while the answer is still held back.
    asked.push(new URLSearchParams(await text(request)));
    accepted = `access-${++issued}`;
    const tokens = { access_token: accepted, refresh_token: `refresh-${issued}`, expires_in: 3600 };
    return void reply(200, (await prepared.shift()) ?? tokens);
  }
  // Revocation fails on purpose, to show that the credentials here go away even so.
  if (url === '/revoke') return void reply(500, {});
  if (url === '/stateless') return answerStateless(request, response);
  if (url !== '/mcp') return void reply(404, {});
  if (headers.authorization !== `Bearer ${accepted}`) return void reply(401, {});
  const server = forward(
    { port, path: url, method: request.method, headers: { ...headers, host: `127.0.0.1:${port}` } },
    (from) => pipeline(from, response.writeHead(from.statusCode ?? 500, from.headers), () => {}),
  );
  // Both sides end together: a broken program cuts the client off, and a client that leaves closes
  // the forwarded request, which may be a stream that would otherwise stay open.
  server.on('error', () => response.destroy());
  response.on('close', () => server.destroy());
  request.pipe(server);
}

const front = createServer({ key: certificate, cert: certificate }, (request, response) => {
  void answer(request, response);
});
let proxy: LoggingProxy;
let port = 0;
let program: ChildProcess;

async function startProgram(): Promise<void> {
  program = spawn(process.execPath, [everything, 'streamableHttp'], {
    env: { ...process.env, PORT: String(port) },
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  // The first output on stderr is taken as the sign that the program is up.
  if (program.stderr) await once(program.stderr, 'data');
}

async function stopProgram(): Promise<void> {
  // The program gets no chance to end its sessions. Waiting for its exit frees the port, which the
  // next start uses again.
  program.kill('SIGKILL');
  await once(program, 'exit');
}

beforeAll(async () => {
  // Port 0 lets the system choose a free port. The listener is closed again before the program
  // takes the number, which stays the same over restarts so that the front still finds it.
  const free = createListener().listen(0, '127.0.0.1');
  await once(free, 'listening');
  port = (free.address() as AddressInfo).port;
  await new Promise((closed) => free.close(closed));
  await startProgram();
  await once(front.listen(0, '127.0.0.1'), 'listening');
  // The front listens on a random port, and the proxy leads api.example:443 there, so the manager
  // works with an ordinary public address.
  proxy = await startLoggingProxy({ 'api.example:443': (front.address() as AddressInfo).port });
  vi.stubEnv('HTTPS_PROXY', proxy.url);
  // The callback page is on this machine and has to be fetched directly.
  vi.stubEnv('NO_PROXY', '127.0.0.1');
  await installProxyDispatcher();
});
afterAll(async () => {
  await stopProgram();
  proxy.stop();
  front.close();
  front.closeAllConnections();
});

let id = '';
/**
 * With an empty id this creates a server. Afterwards it changes the same one, and fields not named
 * in the changes return to these defaults.
 */
const save = (changes: object = {}) =>
  mcpManager.upsert({
    id,
    name: 'Remote',
    enabled: true,
    transport: 'streamable-http',
    endpointUrl: `${ORIGIN}/mcp`,
    oauthClientId: 'orvane',
    oauthScopes: ['read'],
    ...changes,
  });
beforeEach(() => {
  id = '';
  asked.length = 0;
  id = save().id;
});

const status = () => mcpManager.statuses()[0];

/** What the browser does after the user agreed, or with another answer of the provider. */
async function comeBack(authorizationUrl: string, given: Record<string, string> = { code: 'c' }) {
  // The state and the redirect address come from the authorization address, as a provider would
  // use them. A given error replaces the default code, so the two are not sent together.
  const sent = new URL(authorizationUrl).searchParams;
  const url = new URL(sent.get('redirect_uri') ?? '');
  url.search = String(new URLSearchParams({ state: sent.get('state') ?? '', ...given }));
  const page = await fetch(url);
  return { status: page.status, text: await page.text() };
}

async function signIn() {
  const { authorizationUrl } = await mcpManager.beginAuthorization(id);
  return comeBack(authorizationUrl);
}

const echo = async (message: string) =>
  JSON.stringify(await mcpManager.executeTool(id, 'echo', { message }));

test('signs in through the browser, and renews a token that the server rejects', async () => {
  expect(status()).toMatchObject({ authorization: 'disconnected', missingScopes: ['read'] });
  expect(mcpManager.needsSignIn(id)).toBe(true);
  await expect(mcpManager.reconnect(id)).rejects.toThrow('Connect OAuth for this remote MCP');

  const { authorizationUrl } = await mcpManager.beginAuthorization(id);
  const sent = Object.fromEntries(new URL(authorizationUrl).searchParams);
  expect(sent).toMatchObject({ resource: `${ORIGIN}/mcp`, scope: 'read', client_id: 'orvane' });
  // A stray request to the callback listener is refused without using up the attempt, which the
  // next line shows by its status.
  expect((await fetch(new URL('/favicon.ico', sent.redirect_uri))).status).toBe(400);
  expect(status()?.authorization).toBe('connecting');
  expect(await comeBack(authorizationUrl)).toMatchObject({
    status: 200,
    text: expect.stringContaining('MCP connected'),
  });
  expect(asked[0]?.get('resource')).toBe(`${ORIGIN}/mcp`);
  expect(status()).toMatchObject({ authorization: 'connected', grantedScopes: ['read'] });
  // Neither the stored settings nor the status shown to the user may contain the access token in
  // readable form.
  expect(JSON.stringify([settingsRepo.all(), status()])).not.toContain(accepted);

  await mcpManager.reconnect(id);
  // The stored token now gets a 401 although it is good for an hour, so only the rejection can
  // cause the refresh. The token endpoint then sets the accepted token anew, and the repeated call
  // passes.
  accepted = 'another';
  expect(await echo('hello')).toContain('hello');
  expect(asked[1]?.get('grant_type')).toBe('refresh_token');
});

test('connects again after the server was started anew', async () => {
  await signIn();
  await mcpManager.reconnect(id);
  await stopProgram();
  await startProgram();
  // Both calls start with a session that the new program does not know. Both have to succeed, and
  // one connection is left at the end.
  const answers = await Promise.all([echo('one'), echo('two')]);
  expect(answers.join()).toMatch(/one.*two/);
  expect(mcpManager.connectedCount()).toBe(1);
});

test('the result of a task arrives after a restart', async () => {
  // Without a client ID no token is asked for, which suits /stateless, as it checks none.
  save({ endpointUrl: `${ORIGIN}/stateless`, oauthClientId: null, durableTasksEnabled: true });
  await mcpManager.reconnect(id);
  const call = mcpManager.executeTool(id, 'dig', {});
  const running = await vi.waitFor(() => {
    const [task] = listDurableTasks();
    expect(task?.status).toBe('working');
    return task;
  });
  // The expectation is attached before the disconnect, so that the rejection has a handler when it
  // comes.
  const given = expect(call).rejects.toThrow('Connect the server again to receive the result.');
  await mcpManager.disconnectAll();
  await given;
  await taskStore.storeTaskResult(running?.remoteTaskId ?? '', 'completed', {
    content: [{ type: 'text', text: 'treasure' }],
  });
  // The result is ready at the server, but nobody is connected to fetch it, so the record still
  // says "working".
  expect(listDurableTasks()).toMatchObject([{ status: 'working' }]);

  await mcpManager.connectEnabled();
  await vi.waitFor(() => expect(JSON.stringify(listDurableTasks())).toContain('treasure'));
});

test('a sign-in that ends after it was given up brings nothing back', async () => {
  const { promise: late, resolve } = Promise.withResolvers<object>();
  prepared.push(late);
  const { authorizationUrl } = await mcpManager.beginAuthorization(id);
  const page = comeBack(authorizationUrl);
  // The token request has reached the front and waits there, so the change of the client ID falls
  // between the request and its answer.
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  save({ oauthClientId: 'other' });
  resolve({ access_token: 'late' });
  expect(await page).toMatchObject({ status: 400, text: expect.stringContaining('cancelled') });
  expect(status()?.authorization).toBe('disconnected');
});

test('tells that a server wants a sign-in, until it can have one', async () => {
  save({ oauthClientId: null });
  await expect(mcpManager.reconnect(id)).rejects.toThrow('Enter its OAuth client ID');
  expect(status()?.error).toContain('Enter its OAuth client ID');
  save({ oauthClientId: 'orvane' });
  expect(status()?.error).toBeNull();
});

test('says what went wrong, and lets the user sign in again', async () => {
  const { authorizationUrl } = await mcpManager.beginAuthorization(id);
  // Text that is no plain error code must not reach the message as it is, so "provider_error"
  // appears in its place.
  await comeBack(authorizationUrl, { error: '<b>' });
  expect(status()).toMatchObject({
    authorization: 'error',
    error: 'Authorization was not completed (provider_error).',
  });
  expect(mcpManager.needsSignIn(id)).toBe(true);

  await signIn();
  // The front answers 500 to the revocation. The call fails with that status, yet the sign-in is
  // gone afterwards.
  await expect(mcpManager.revokeAuthorization(id)).rejects.toThrow(
    /credentials were removed.*revocation failed \(HTTP 500\)/,
  );
  expect(status()?.authorization).toBe('disconnected');
});

// The refusal comes at once from saving, before anything is sent: one address lacks HTTPS, two
// point to this machine or a link-local host, and the empty one is no address.
test.each([
  ['http://api.example/mcp', 'Remote MCP endpoint must use HTTPS.'],
  ['https://localhost/mcp', 'must not target localhost or a link-local host.'],
  ['https://169.254.169.254/mcp', 'must not target localhost or a link-local host.'],
  ['', 'must be a valid HTTPS URL.'],
])('refuses the address "%s"', (endpointUrl, message) => {
  expect(() => save({ endpointUrl })).toThrow(message);
});
