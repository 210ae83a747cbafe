/*
 * Runs the MCP manager end to end against real child processes, chiefly the protocol's
 * "everything" server, with a temporary database. A test saves a server record and connects it
 * through `connected`, then calls tools and watches statuses, tracked processes, questions to the
 * user and task records. Several tests kill or hang the program on purpose to see how calls and
 * connections recover. The manager's state is shared by the whole module, so everything is
 * disconnected after each test.
 */
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

import { afterEach, expect, test, vi } from 'vitest';

import { trackedProcessTrees } from '#node/processes/process-trees';
import type { McpServerInput } from '#shared/records/mcp-server';

import { useTemporaryDatabase } from '../database/database.fixture';
import { connectionTo } from './connection/connections';
import { mcpConnectors } from './mcp-connectors';
import { mcpManager } from './mcp-manager';
import { listDurableTasks } from './requests/durable-task-records';
import { listElicitations, resolveElicitation } from './requests/elicitation-requests';

useTemporaryDatabase();
afterEach(() => mcpManager.disconnectAll());

/** A command may have arguments, so a path with a blank needs its quotes. */
const node = `"${process.execPath}"`;
const everything = fileURLToPath(
  import.meta.resolve('@modelcontextprotocol/server-everything/dist/index.js'),
);

/**
 * Saves a server and connects it, with `settings` laid over the defaults. An `id` among them
 * changes that saved server instead of adding one. When the connection fails this rejects, so the
 * caller gets no id and has to read it from the list.
 */
async function connected(settings: Partial<McpServerInput> = {}): Promise<string> {
  const { id } = mcpManager.upsert({
    name: 'Everything',
    enabled: true,
    command: `${node} "${everything}"`,
    arguments: ['stdio'],
    ...settings,
  });
  await mcpManager.reconnect(id);
  return id;
}

const textOf = (result: unknown) => JSON.stringify(result);
const statusOf = (id: string) => mcpManager.statuses().find(({ serverId }) => serverId === id);
const programs = () => trackedProcessTrees().filter(({ label }) => label === 'MCP server');

test('connects a program once, calls its tools and leaves nothing of it', async () => {
  const id = await connected({ environmentVariables: { GREETING: 'good morning' } });
  // Two reconnects at the same moment, on top of the connection that is already there, must still
  // leave a single program behind.
  await Promise.all([mcpManager.reconnect(id), mcpManager.reconnect(id)]);
  expect(programs()).toHaveLength(1);
  expect(statusOf(id)).toMatchObject({
    connected: true,
    authorization: 'not-required',
    error: null,
    capabilities: { tasks: true, taskTools: true, elicitation: true },
  });
  const [connector] = mcpConnectors.list();
  expect(connector).toMatchObject({ id, name: 'Everything' });
  expect(connector?.tools).toContainEqual(
    expect.objectContaining({ name: 'echo', inputSchema: expect.anything() }),
  );
  expect(mcpManager.resources()).not.toHaveLength(0);
  expect(mcpManager.prompts()).not.toHaveLength(0);

  const echo = await mcpConnectors.run(id, 'echo', { message: 'hello' });
  expect(textOf(echo)).toContain('hello');
  // A number with too many digits, as answers are read.
  const sum = await mcpManager.executeTool(id, 'get-sum', { a: '1700000000000000000', b: 0 });
  // The text became a JSON number because the tool's schema asks for one. The value 1.7e18 lies
  // above 2^53, but a double holds it exactly, so the sum comes back with all its digits.
  expect(textOf(sum)).toContain('is 1700000000000000000.');
  const variables = textOf(await mcpManager.executeTool(id, 'get-env', {}));
  expect(variables).toContain('good morning');
  // Memories outlive the package that writes them.
  expect(variables).toContain('agent-memory.jsonl');

  // Spreading the saved record keeps its id, so this edits the server. The connection stays open:
  // the new name is looked up in the records at each call, and the new tool list is checked before
  // anything is sent.
  mcpManager.upsert({ ...mcpManager.list()[0], name: 'Renamed', allowedTools: ['echo'] });
  expect(mcpManager.tools()[0]?.serverName).toBe('Renamed');
  await expect(mcpManager.executeTool(id, 'get-env', {})).rejects.toThrow(
    'MCP policy denied tool "get-env" on server "Renamed".',
  );

  // Taken before disconnecting, since the ended program is no longer expected among the tracked
  // ones.
  const [program] = programs();
  await mcpManager.disconnectAll();
  // Signal 0 sends nothing and only asks whether the process exists; ESRCH says that it does not.
  expect(() => process.kill(program?.pid ?? 0, 0)).toThrow('ESRCH');
  await expect(mcpManager.executeTool(id, 'echo', {})).rejects.toThrow('not connected');
});

test('comes back by itself after the program died', async () => {
  const id = await connected();
  process.kill(programs()[0]?.pid ?? 0, 'SIGKILL');
  // The loss is noticed a little after the kill, so the status is read only once the connection
  // has gone.
  await vi.waitFor(() => expect(mcpManager.connectedCount()).toBe(0));
  expect(statusOf(id)?.error).toContain('The connection was lost.');
  // A call waits for that.
  expect(textOf(await mcpManager.executeTool(id, 'echo', { message: 'again' }))).toContain('again');
  expect(statusOf(id)?.error).toBeNull();
});

test('a call at the start waits for its own server alone', async () => {
  const program = { enabled: true, command: node };
  // A program that keeps running but never speaks the protocol, so its connection can neither
  // succeed nor fail by itself.
  const hang = ['-e', 'setInterval(() => {}, 1000)'];
  mcpManager.upsert({ ...program, name: 'Hanging', arguments: hang });
  const { id } = mcpManager.upsert({ ...program, name: 'Sound', arguments: [everything, 'stdio'] });
  // Not awaited, because the start may still be held up by the hanging server while the call below
  // already gets its answer.
  const starting = mcpManager.connectEnabled();
  expect(textOf(await mcpManager.executeTool(id, 'echo', { message: 'here' }))).toContain('here');
  // Whoever ends all of them gets no other one.
  await mcpManager.disconnectAll();
  // The start has to settle first; otherwise a program that it launched late could slip past the
  // check below.
  await starting;
  expect(programs()).toEqual([]);
});

test('makes a call again only when that can do no harm', async () => {
  const id = await connected();
  const kill = () => process.kill(programs()[0]?.pid ?? 0, 'SIGKILL');

  const harmless = mcpManager.executeTool(id, 'trigger-long-running-operation', { duration: 1 });
  // Gives the call time to reach the program, yet ends well within the one second that the
  // operation takes.
  await delay(300);
  kill();
  expect(textOf(await harmless)).toContain('completed');

  const asking = mcpManager.executeTool(id, 'trigger-elicitation-request', {});
  // The question shows that the tool is already running, so the kill leaves the fate of the call
  // unknown.
  await vi.waitFor(() => expect(listElicitations()).toHaveLength(1));
  kill();
  await expect(asking).rejects.toThrow(/may have done its work/);
  // Nobody waits for the answer any more.
  expect(listElicitations()).toMatchObject([{ status: 'cancelled' }]);
});

test('an attempt that hangs makes way for corrected settings', async () => {
  const hanging = connected({
    arguments: ['-e', 'setInterval(() => {}, 1000)'],
    command: node,
  });
  // The expectation is attached before the attempt is cancelled, so the rejection never goes
  // unhandled.
  const given = expect(hanging).rejects.toThrow('cancelled');
  await vi.waitFor(() => expect(programs()).toHaveLength(1));
  const hung = programs()[0]?.pid ?? 0;
  // The hanging attempt has not returned its id, but its record was saved before connecting.
  const [{ id = '' } = {}] = mcpManager.list();
  await connected({ id });
  await given;
  expect(() => process.kill(hung, 0)).toThrow('ESRCH');
});

test.each([
  { command: 'no-such-program', problem: /"no-such-program" was not found/ },
  {
    command: `${node} -e "console.error('no licence for', process.env.KEY)"`,
    problem: /ended\. The program wrote:\nno licence for \[redacted\]/,
  },
])('tells why $command does not connect', async ({ command, problem }) => {
  // The second program prints this value, and the reported problem must show it as redacted.
  const server = { command, arguments: [], environmentVariables: { KEY: 'hush-hush' } };
  await expect(connected(server)).rejects.toThrow(problem);
  const [{ id = '' } = {}] = mcpManager.list();
  expect(statusOf(id)).toMatchObject({ connected: false, error: expect.stringMatching(problem) });
});

test('a task goes on without its caller and its connection', async () => {
  const id = await connected({ durableTasksEnabled: true });
  // Tools that know nothing of tasks work as before.
  expect(textOf(await mcpManager.executeTool(id, 'echo', { message: 'hi' }))).toContain('hi');

  const research = { topic: 'tides', ambiguous: true };
  const result = mcpManager.executeTool(id, 'simulate-research-query', research);
  // `waitFor` repeats the callback until its expectation holds, then hands over the list it
  // returned.
  const [question] = await vi.waitFor(() => {
    const asked = listElicitations();
    expect(asked).toHaveLength(1);
    return asked;
  });
  expect(question).toMatchObject({ status: 'pending', toolName: 'simulate-research-query' });
  // An answer without the required field is refused and leaves the question open, so the next line
  // can still answer it.
  expect(() => resolveElicitation(question?.id ?? '', 'accept', {})).toThrow('is required');
  // The form has no field `more`, so it is dropped from the stored response.
  resolveElicitation(question?.id ?? '', 'accept', { interpretation: 'historical', more: 1 });
  expect(listElicitations()[0]?.response).toEqual({ interpretation: 'historical' });
  expect(textOf(await result)).toContain('historical');
  // Matching an array also checks its length: the plain echo call above left no task record.
  expect(listDurableTasks()).toMatchObject([
    { status: 'completed', statusMessage: null, result: expect.anything() },
  ]);
});

test('a server may ask the user and fetch the answer later', async () => {
  const id = await connected();
  const result = mcpManager.executeTool(id, 'trigger-elicitation-request-async', {});
  const [question] = await vi.waitFor(() => {
    const asked = listElicitations();
    expect(asked).toHaveLength(1);
    return asked;
  });
  resolveElicitation(question?.id ?? '', 'accept', { name: 'Ada' });
  expect(textOf(await result)).toContain('Ada');
  expect(connectionTo(id)).toBeDefined();
});
