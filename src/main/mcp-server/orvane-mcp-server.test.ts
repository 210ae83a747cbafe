/*
 * Runs the MCP server on a real local port with a temporary database, and talks to it through the
 * SDK client or, for refusals, plain HTTP. Only the task queue is replaced: by default it leaves
 * tasks lying, and endRunsWith makes it finish them at once in a chosen state. So each test
 * decides how a run ends, while tool calls, tasks and settings pass through the real code. Every
 * test gets a fresh port from beforeEach, and afterEach closes the clients before the server.
 */
import { once } from 'node:events';
import { request } from 'node:http';
import { type AddressInfo, createServer } from 'node:net';
import { text } from 'node:stream/consumers';

import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { useTemporaryDatabase } from '../database/database.fixture';
import { appRepo } from '../database/repos/app-repo';
import { taskRepo } from '../database/repos/task-repo';
import { taskQueue } from '../engine/task-queue';
import { workflowService } from '../workflows/workflow-service';
import { orvaneMcpServer } from './orvane-mcp-server';

useTemporaryDatabase();

/**
 * Filled by connect and emptied after each test, so that no connection outlives the server it
 * belongs to.
 */
const clients: Client[] = [];

beforeEach(async () => {
  workflowService.create(sampleWorkflow([sampleStep('wait', 'DELAY', { duration: 1 })]));
  // A task that is queued but never worked on keeps its tool call waiting, which the test of three
  // waiting calls relies on.
  vi.spyOn(taskQueue, 'enqueue').mockImplementation(() => {});
  const exposed = [{ kind: 'workflow' as const, id: 'sample' }];
  await orvaneMcpServer.configure({ enabled: true, port: await freePort(), exposed });
});
afterEach(async () => {
  // splice both returns the clients and empties the list, so the next test does not close them
  // again.
  await Promise.all(clients.splice(0).map((client) => client.close()));
  await orvaneMcpServer.stop();
});

async function freePort(): Promise<number> {
  // Port 0 lets the system choose a free one. The probe is closed, and its closing awaited, before
  // the number is returned; otherwise the server under test would find the port taken.
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  await new Promise((closed) => server.close(closed));
  return port;
}

async function connect(): Promise<Client> {
  // Read anew for each connection, because tests change the port and the token in between.
  const { endpoint, token } = orvaneMcpServer.status();
  const client = new Client({ name: 'Tester', version: '1' });
  const headers = { authorization: `Bearer ${token}` };
  const transport = new StreamableHTTPClientTransport(new URL(endpoint), {
    requestInit: { headers },
  });
  await client.connect(transport);
  clients.push(client);
  return client;
}

async function call(client: Client, name: string, input: object) {
  const { content, isError } = await client.callTool({ name, arguments: { ...input } });
  return { text: (content as { text: string }[])[0]?.text, isError };
}

/** What the queue does with a task: here it ends at once. */
const endRunsWith = (end: Parameters<typeof taskRepo.update>[1]) =>
  vi.mocked(taskQueue.enqueue).mockImplementation((id) => void taskRepo.update(id, end));

it('runs a workflow for a client and answers its result', async () => {
  // The reply contains the word FAILED on purpose: whether a call counts as an error must follow
  // from the status of the run, not from its text.
  endRunsWith({ status: 'COMPLETED', reply: 'Test: FAILED. All is well.' });
  const client = await connect();
  const { tools } = await client.listTools();
  // The knowledge search is absent, as the setup does not expose it.
  expect(tools.map(({ name }) => name)).toEqual(['workflow_sample', 'get_run']);
  const params = { city: 'Oslo', approvalMode: 'auto' };
  const answer = await call(client, 'workflow_sample', { input: 'Go', params });
  const [task] = taskRepo.list();
  expect(answer).toEqual({
    text: `Run ${task?.id}: COMPLETED.\n\nTest: FAILED. All is well.`,
    isError: false,
  });
  expect(task).toMatchObject({ source: 'mcp', prompt: 'Go', input: { city: 'Oslo' } });

  endRunsWith({ status: 'FAILED', errorMessage: 'No paper.' });
  expect(await call(client, 'workflow_sample', { input: 'Go' })).toEqual({
    text: expect.stringMatching(/^Run \S+: FAILED. No paper.\n/),
    isError: true,
  });
});

it('runs an app with what its form takes', async () => {
  endRunsWith({ status: 'COMPLETED', reply: 'Done' });
  const formFields = [
    {
      id: 'n',
      key: 'customer',
      label: 'Customer',
      type: 'text' as const,
      required: true,
      width: 'full' as const,
    },
  ];
  appRepo.upsert({ id: 'APP', name: 'Offers', workflowId: 'sample', formFields });
  // Replaces the exposed list from the setup, so the app is the only thing left that can be run.
  await orvaneMcpServer.configure({ exposed: [{ kind: 'app', id: 'APP' }] });
  const client = await connect();
  // The required customer is missing, so the call fails on its input and must not leave a task
  // behind.
  expect((await call(client, 'app_offers', {})).isError).toBe(true);
  expect(taskRepo.list()).toEqual([]);
  const answer = await call(client, 'app_offers', { customer: 'Ada' });
  expect(answer.text).toContain('Done');
  expect(taskRepo.list()).toMatchObject([{ source: 'app', input: { customer: 'Ada' } }]);
});

it('has three calls wait, and lets those go whose client has gone', async () => {
  const waiting = await connect();
  const calls = [1, 2, 3].map(() => call(waiting, 'workflow_sample', { input: 'Go' }));
  // Attached before anything can fail: closing the client rejects these calls, and without a
  // handler they would surface as unhandled rejections.
  const given = Promise.allSettled(calls);
  // The fourth call proves something only when the other three have really begun, and their tasks
  // show that.
  await vi.waitFor(() => expect(taskRepo.list()).toHaveLength(3));
  const client = await connect();
  expect(await call(client, 'workflow_sample', { input: 'Go' })).toEqual({
    text: 'Orvane is already running 3 tool calls. Try again when one finishes.',
    isError: true,
  });
  // The tasks themselves stay unfinished; it is the closed connection that has to free the three
  // places.
  await waiting.close();
  await given;
  endRunsWith({ status: 'COMPLETED' });
  // The server learns of the closed connection a little later, so a call may still be turned down
  // and is tried again.
  await vi.waitFor(async () => {
    const { text: answer } = await call(client, 'workflow_sample', { input: 'Go' });
    expect(answer).toContain('(The run produced no output.)');
  });

  // Nothing goes on before a person has acted, so nobody waits for it.
  endRunsWith({ status: 'BLOCKED', errorMessage: 'The secret KEY is missing.' });
  const blocked = await call(client, 'workflow_sample', { input: 'Go' });
  // The id is taken from the answer, as a client would do it, and then has to work with get_run.
  const own = /^Run (\w+):/.exec(blocked.text ?? '')?.[1] ?? '';
  expect(blocked).toEqual({
    text: `Run ${own}: BLOCKED. It is waiting for a person (an approval or a decision in Orvane). Call get_run with run_id "${own}" to get the result later.\n\nThe secret KEY is missing.`,
    isError: false,
  });
  expect(await call(client, 'get_run', { run_id: own })).toEqual(blocked);
  // This task is created past the server, and get_run must not reveal it although it exists.
  taskRepo.create({ id: 'TK1', name: 'Private', workflowId: 'sample', status: 'COMPLETED' });
  expect((await call(client, 'get_run', { run_id: 'TK1' })).text).toBe(
    'No run with that id was started through this server.',
  );
});

it('refuses an old token', async () => {
  // Keeps sending the token it was given at the start, which is what the change must shut out.
  const client = await connect();
  const { token } = orvaneMcpServer.status();
  expect(orvaneMcpServer.regenerateToken().token).not.toBe(token);
  await expect(client.listTools()).rejects.toThrow('Missing or wrong access token.');
  // Connecting again reads the new token, so this shows that the server still accepts somebody.
  await connect();
});

// Several rows break more than one rule to fix the order of the checks: a foreign host with a
// wrong path gets 403, and a GET without a token gets 401. The body of three million characters
// goes well past the limit, so the 413 must arrive while the client is still sending or just
// after.
it.each<[status: number, change: { path?: string; method?: string; body?: string }, object]>([
  [403, { path: '/other' }, { host: 'evil.example:42110' }],
  [403, {}, { origin: 'https://evil.example', authorization: '' }],
  [404, { path: '/mcp/' }, { authorization: '' }],
  [401, { method: 'GET' }, { authorization: '' }],
  [401, {}, { authorization: `Bearer qxm_${'x'.repeat(43)}` }],
  [405, { method: 'GET' }, { host: 'localhost' }],
  [413, { body: 'x'.repeat(3_000_000) }, {}],
  [400, { body: '{' }, {}],
])('answers %i to %o with %o', async (status, { path = '/mcp', method, body }, headers) => {
  const { port, token } = orvaneMcpServer.status();
  // A plain request is used because these cases need a false host, a wrong method or broken JSON,
  // which the SDK client would not send.
  const asked = request({
    port,
    host: '127.0.0.1',
    path,
    method: method ?? 'POST',
    headers: { authorization: `Bearer ${token}`, ...headers },
  });
  asked.end(body);
  // once rejects if the request emits an error first, so a connection cut off instead of answered
  // fails the test.
  const [answer] = await once(asked, 'response');
  expect(answer.statusCode).toBe(status);
  expect(JSON.parse(await text(answer))).toMatchObject({ error: { code: -32_000 } });
});

it('says why it cannot listen, and keeps its token while it is off', async () => {
  const { token } = orvaneMcpServer.status();
  const taken = createServer().listen(0, '127.0.0.1');
  await once(taken, 'listening');
  const { port } = taken.address() as AddressInfo;
  // The setting stays enabled although listening failed; only running and error tell what
  // happened.
  expect(await orvaneMcpServer.configure({ port })).toMatchObject({
    enabled: true,
    running: false,
    error: `Port ${port} is already in use on this machine. Choose another port.`,
  });
  // The chosen port stays in the settings, so it has to be free before the server is enabled again
  // below.
  taken.close();
  const off = { running: false, token: null, error: null };
  expect(await orvaneMcpServer.configure({ enabled: false })).toMatchObject(off);
  // Two clicks.
  const [, last] = await Promise.all([
    orvaneMcpServer.configure({ enabled: true }),
    orvaneMcpServer.configure({ enabled: true }),
  ]);
  // The token is the one from the beginning: switching off hides it from the status but does not
  // discard it. The two overlapping calls must not make the server collide with itself over the
  // port.
  expect(last).toMatchObject({ running: true, token, error: null });
});
