/*
 * Tests the tools that reach beyond the workspace: fetching URLs, calling MCP tools and using
 * skills, and the HTML stripping for fetched pages. Actions run through act in a fresh workspace,
 * and the tests look at the observation the model would read. Services are replaced by spies,
 * except for one real local HTTP server.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

import { afterEach, expect, test, vi } from 'vitest';

import type { AgentAction } from '#shared/agent/actions';
import type { SkillRuntime } from '#shared/agent/run-hooks';
import { stripHtml } from '#shared/text/strip-html';

import { mcpManager } from '../../mcp/mcp-manager';
import { runService } from '../../workspaces/run/run-service';
import { act, useToolWorkspaces } from './workspace.fixture';

const workspaces = useToolWorkspaces();
const observationOf = async (...args: Parameters<typeof act>) => (await act(...args)).observation;

// Spies sit on shared objects and fake timers are global, so either would leak into the next test.
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

// Each text only has to occur in the answer, so a row may give just its stable beginning, as the
// one for the unknown MCP server does.
test.each<[action: AgentAction, observation: string]>([
  [{ action: 'fetch_url' }, 'fetch_url requires "url".'],
  [{ action: 'fetch_url', url: 'a.b' }, 'fetch_url received an invalid URL: a.b'],
  [
    { action: 'fetch_url', url: 'file:///etc/passwd' },
    'fetch_url does not allow file:// URLs for security reasons.',
  ],
  [
    { action: 'fetch_url', url: 'ftp://a.b' },
    'fetch_url only supports http:// and https:// URLs, got: ftp:',
  ],
  [{ action: 'fetch_url', url: 'http://[::1]:80' }, 'fetch_url does not allow localhost'],
  [{ action: 'fetch_url', url: 'http://169.254.169.254/' }, 'fetch_url does not allow localhost'],
  [{ action: 'call_mcp_tool', tool_name: 'x' }, 'call_mcp_tool requires "server".'],
  [{ action: 'call_mcp_tool', server: 'a', tool_name: 'x' }, 'MCP tool error: '],
  [{ action: 'use_skill', name: 'x' }, 'No skills are available in this session.'],
  [{ action: 'finish' }, 'Unknown action "finish".'],
])('%j', async (action, observation) => {
  expect(await observationOf(workspaces.create(), action)).toContain(observation);
});

test('an endless answer of the own service is read up to its limit', async () => {
  const server = createServer((_request, response) => {
    response.setHeader('content-type', 'text/plain');
    // The response is never ended, so the fetch can finish only by stopping at its own limit. The
    // close handler ends the interval once the reader hangs up.
    const more = setInterval(() => response.write('x'.repeat(200_000)), 5);
    response.on('close', () => clearInterval(more));
  }).listen(0, '127.0.0.1');
  // Port 0 lets the system choose a free port, which is known only after the server is listening.
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const url = `http://127.0.0.1:${port}/`;
  const state = { taskId: 'TK1', label: '', message: '', startedAt: '', pid: 1, logs: [] };
  // The table above shows that loopback addresses are refused. This one is let through because it
  // belongs to the project's running service.
  vi.spyOn(runService, 'status').mockReturnValue({ ...state, status: 'running', url });
  const text = await observationOf(workspaces.create(), { action: 'fetch_url', url });
  // The endless response may still hold its connection open, and close alone would wait for it.
  server.closeAllConnections();
  server.close();
  expect(text).toMatch(
    /^HTTP 200 OK\ncontent-type: text\/plain\n\nx+\n…\[truncated 49\d+ chars\]$/,
  );
});

test('a page becomes text, in time for any page', () => {
  // Covers tags in mixed case, a closing tag with a space, one without an opening, and an
  // unfinished tag that has to stay as text. &amp;lt; may be decoded only once, to &lt;.
  const page =
    '<html><SCRIPT>if (a < b) {}</script ><b>x</b></Script><style>p{}</style>A &amp;lt; B<br>\n\n\n\nC a<b';
  expect(stripHtml(page)).toBe('A &lt; B\nC a<b');
  const before = process.threadCpuUsage();
  // Unclosed and repeated openings are what makes a careless pattern take quadratic time. Each
  // input has about 500,000 characters, for example 125,000 times <td>.
  for (const part of ['<script', '<', '</script>', '<style>', '<!--', '<td>'])
    stripHtml(part.repeat(500_000 / part.length));
  // The value is in microseconds, so all six inputs together get two seconds of this thread's own
  // time, however busy the machine is.
  expect(process.threadCpuUsage(before).user).toBeLessThan(2_000_000);
});

test('an MCP tool has a minute, and ends with the run', async () => {
  const action: AgentAction = { action: 'call_mcp_tool', server: 's', tool_name: 't' };
  const root = workspaces.create();
  const call = vi.spyOn(mcpManager, 'executeTool').mockResolvedValueOnce({ ok: [1] });
  expect(await observationOf(root, action)).toBe('{\n  "ok": [\n    1\n  ]\n}');
  expect(call).toHaveBeenCalledWith('s', 't', {}, expect.any(AbortSignal));

  // This promise never settles, so from here on only the signal or the time limit can end a call.
  call.mockReturnValue(new Promise(() => {}));
  const signal = AbortSignal.timeout(50);
  expect(await observationOf(root, action, { context: { signal } })).toBe(
    'MCP tool error: Cancelled',
  );
  // Only these two functions are faked, so that file access and other asynchronous work go on as
  // usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const late = observationOf(root, action);
  // The clock may move only after the third call has begun. Earlier, the timer for the minute
  // might not be set yet.
  await vi.waitFor(() => expect(call).toHaveBeenCalledTimes(3));
  vi.advanceTimersByTime(60_000);
  expect(await late).toBe('MCP tool error: MCP tool "t" timed out after 60s');
});

test('a skill is loaded, told of, and read', async () => {
  // load and readFile hand back what they were given, so the observations show which arguments
  // arrived.
  const skills: SkillRuntime = {
    catalog: [],
    catalogSection: () => '',
    autoLoad: () => ({ names: [], text: '' }),
    load: (name, args) => ({ ok: true, text: `${name}(${args})` }),
    readFile: (reference) => ({ ok: true, content: reference }),
    preApproves: () => false,
    expandCommand: (command) => command,
  };
  const observeAgent = vi.fn();
  const context = { skills, observeAgent };
  const root = workspaces.create();
  const skill: AgentAction = { action: 'use_skill', name: 'pdf', arguments: 'a b' };
  expect(await observationOf(root, skill, { context })).toBe('pdf(a b)');
  expect(observeAgent).toHaveBeenCalledWith(
    expect.objectContaining({ attributes: { skill: 'pdf' } }),
  );
  // The capital letter checks that the scheme is recognised in any case and that the reference
  // arrives unchanged.
  const file: AgentAction = { action: 'read_file', path: 'Skill://pdf/a.md' };
  expect(await observationOf(root, file, { context })).toBe('Skill://pdf/a.md');
});
