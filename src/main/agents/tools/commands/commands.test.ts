import { spawnSync } from 'node:child_process';
import { join } from 'node:path';

import { afterEach, expect, test, vi } from 'vitest';

import { toPermissionPolicy } from '#shared/agent/permissions';
import { IPC_EVENTS } from '#shared/channels';

import { eventBus } from '../../../core/event-bus';
import { updateSettings } from '../../../settings/settings';
import { runService } from '../../../workspaces/run/run-service';
import { sampleContext } from '../../../step-kit/step-context.fixture';
import { act, useToolWorkspaces } from '../workspace.fixture';
import {
  commandOutputForAgent,
  filesNamedInOutput,
  lastFailureSummary,
  repeatedFailedCommandObservation,
} from './command-output';
import { type CheckOptions, runCommandNative } from './native-command';
import { runPolicyCheckedCommand } from './policy-checked-command';

const workspaces = useToolWorkspaces();
const run = (root: string, command: string, more?: Parameters<typeof act>[2]) =>
  act(root, { action: 'run_command', command }, more);

afterEach(() => void vi.useRealTimers());

/** Those of the processes that run. Some have ended, but nobody has asked for their exit code yet. */
const running = (pids: readonly string[]): string[] => {
  const { stdout } = spawnSync('ps', ['-o', 'stat=', '-p', pids.join()], { encoding: 'utf8' });
  return stdout.split('\n').filter((state) => state && !state.startsWith('Z'));
};

test('a command tells what it wrote and how it ended, and its changes are counted', async () => {
  const root = workspaces.create({ a: '1', b: '2', c: '3', '.env': '4', 'node_modules/x': '5' });
  const command =
    'echo one; echo 2 > a; echo 3 > new; rm b; touch c; echo > .env; rm -r node_modules; exit 3';
  expect(await run(root, command)).toEqual({
    observation: 'one\n[exit 3]',
    edits: 3,
    commandExitCode: 3,
  });
  // The same size in the same moment.
  expect(await run(root, 'printf 9 > c')).toMatchObject({
    observation: '(no output)\n[exit 0]',
    edits: 1,
  });
  expect(await run(root, 'printf 9 > c')).toMatchObject({ edits: 0 });
  expect(await run(root, 'no-such-program')).toMatchObject({ commandExitCode: 127 });
});

test('whoever watches sees the command while it runs', async () => {
  const seen: string[] = [];
  const stop = eventBus.on(IPC_EVENTS.agentActivity, ({ payload }) => {
    const { id: _id, at: _at, durationMs: _ms, ...rest } = { durationMs: 0, id: '', ...payload };
    seen.push(Object.values(rest).join(' '));
  });
  await run(workspaces.create(), 'echo hello');
  stop();
  expect(seen).toHaveLength(3);
  expect(seen.join('\n')).toMatch(/echo hello[^]*hello\n[^]*0/);
});

test('a cancelled command leaves nothing running', async () => {
  const run = new AbortController();
  const pids: string[] = [];
  const script = `trap '' TERM; setsid sh -c 'sleep 60 & echo $!; wait' & sleep 60 & echo $!; wait; wait`;
  const outcome = runCommandNative(
    script,
    workspaces.create(),
    sampleContext({}, {}, { signal: run.signal }),
    60_000,
    (text) => {
      pids.push(...text.trim().split('\n'));
      if (pids.length === 2) run.abort();
    },
  );
  expect(await outcome).toMatch(/\n\[exit 1\]$/);
  await expect.poll(() => running(pids)).toEqual([]);
});

test('nothing stays behind in the background', async () => {
  const { observation } = await run(workspaces.create(), 'sleep 60 > /dev/null 2>&1 & echo $!');
  expect(observation).toMatch(/^\d+\n\n\[what this command left running .*\]\n\[exit 0\]$/);
  expect(running([String(Number.parseInt(observation))])).toEqual([]);
});

test.each([
  [
    'a server is stopped and told how to go on',
    'echo http://localhost:5173/',
    15_000,
    'with run_command and "background": true',
    0,
  ],
  [
    'one that prints its port alone too',
    'echo Tomcat started on port 8080',
    15_000,
    '"background": true',
    0,
  ],
  [
    'a build may take its time',
    'echo build http://localhost:5173/',
    300_000,
    '[timed out after 300s',
    1,
  ],
  ['other ports do not count', 'echo port 22 ready', 300_000, '[timed out after 300s', 1],
  [
    'a check is no server',
    'echo http://localhost:5173/',
    300_000,
    '[timed out after 300s',
    1,
    { env: {} },
  ],
])('%s', async (_name, start, afterMs, note, exitCode, check?: CheckOptions) => {
  const root = workspaces.create();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const printed = Promise.withResolvers<void>();
  const command = `${start}; trap 'exit 0' TERM; while :; do sleep 0.1; done`;
  const context = sampleContext();
  const listener = () => printed.resolve();
  const outcome = runCommandNative(command, root, context, 300_000, listener, check);
  await printed.promise;
  await vi.advanceTimersByTimeAsync(afterMs - 1);
  vi.advanceTimersByTime(1);
  vi.useRealTimers();
  const text = await outcome;
  expect(text).toContain(note);
  expect(text).toMatch(new RegExp(`\\n\\[exit ${exitCode}\\]$`));
});

test('the output is cut in the middle, and errors stay', () => {
  const whole = 'x'.repeat(6000);
  expect(commandOutputForAgent(whole)).toBe(whole);
  const text = `${'a\n'.repeat(2000)}error: one\n${'b\n'.repeat(3000)}`;
  const cut = commandOutputForAgent(text);
  expect(cut).toContain('characters omitted]\n…\nKey lines:\nerror: one\n\n…\n');
  const omitted = Number(/\[(\d+) characters omitted/.exec(cut)?.[1]);
  expect(cut.length).toBe(6000 + `\n…[${omitted} characters omitted]\n…\n`.length);
});

test('a failure names files to look at', () => {
  const output =
    '/home/u/app/src/main/App.java:[12,5] error\n("lib/a-b.ts":1 at (b.py:3) Main.py:12 Main.py:30\n/x.go:[ 4 c.txt:1 http://h/d.js';
  expect(filesNamedInOutput(output)).toEqual(['src/main/App.java', 'b.py', 'Main.py', '/x.go']);
  expect(repeatedFailedCommandObservation('npm  test', output, 2)).toBe(
    [
      '`npm  test` was not run again: it already failed, and no file has changed since, so it would fail the same way (this is repeat 2).',
      'The errors it reported:\n/home/u/app/src/main/App.java:[12,5] error',
      'Fix them first — read and edit these files: src/main/App.java, b.py, Main.py, /x.go. Then run the command again to confirm.',
      'If the cause is outside the code (a missing tool, a service, credentials), use ask_user.',
    ].join('\n\n'),
  );
  const failed = new Map([['npm test', { output }]]);
  expect(lastFailureSummary(failed, undefined)).toBe('');
  expect(lastFailureSummary(failed, { command: 'npm  test', exitCode: 1 })).toBe(
    'Last failing command: `npm  test` (exit 1)\n/home/u/app/src/main/App.java:[12,5] error',
  );
});

test('a run that asks for a container runs nothing on this machine', async () => {
  // The setting holds for steps that say otherwise, too.
  updateSettings({
    buildSandboxMode: 'container',
    buildSandboxEngine: 'podman',
    buildSandboxImage: 'image',
  });
  const settings = {
    maxRepairAttempts: 5,
    maxContextTokens: 1,
    buildSandboxMode: 'native',
  } as const;
  const root = workspaces.create();
  await expect(run(root, 'touch x', { context: { settings } })).rejects.toThrow(
    'run_command requires the container sandbox, but it is unavailable: ',
  );
  const service = { action: 'run_command', command: 'touch x', background: true } as const;
  expect(await act(root, service, { context: { settings } })).toMatchObject({
    observation: expect.stringContaining('cannot run inside the container sandbox'),
    commandExitCode: 1,
  });
});

test('a quality gate runs what the policy allows, and asks nobody', async () => {
  const root = workspaces.create();
  const policy = toPermissionPolicy();
  const gate = (command: string) => runPolicyCheckedCommand(command, root, sampleContext(), policy);
  expect(await gate('git --version')).toMatch(/^git version .*\n\[exit 0\]$/);
  await expect(gate('node gate.js')).rejects.toThrow(
    'Project quality gate blocked command "node gate.js" by the command policy.',
  );
});

test('a quality gate runs no script that the agent has written around the policy', async () => {
  const manifest = (test: string) => JSON.stringify({ scripts: { test } });
  const root = workspaces.create({ 'package.json': manifest('rm -rf data') });
  const context = sampleContext();
  context.bag.scriptsBeforeAgent = new Map([[join(root, 'package.json'), manifest('vitest')]]);
  await expect(
    runPolicyCheckedCommand('npm test', root, context, toPermissionPolicy()),
  ).rejects.toThrow('the script "test", which was changed in this run, runs "rm -rf data"');
});

test('a service goes on after its start, and fetch_url reaches it and nothing else here', async () => {
  const root = workspaces.create({
    'api/serve.cjs': `require('http').createServer((_, res) => res.end('{"up":true}'))
      .listen(0, function () { console.log('http://localhost:' + this.address().port); });`,
  });
  const started = await act(root, {
    action: 'run_command',
    command: `"${process.execPath}" serve.cjs`,
    cwd: 'api',
    background: true,
  });
  expect(started.observation).toMatch(/^Service is running at http:\/\/localhost:\d+ \(pid \d+\)/);
  expect(started.commandExitCode).toBe(0);
  const url = /http:\S+/.exec(started.observation)?.[0] ?? '';
  const fetchUrl = async (url: string) =>
    (await act(root, { action: 'fetch_url', url })).observation;
  expect(await fetchUrl(url)).toBe('HTTP 200 OK\ncontent-type: (none)\n\n{"up":true}');
  expect(await fetchUrl('http://127.0.0.1:1/')).toContain('does not allow localhost');
  await runService.stop('TK1');
  expect(await fetchUrl(url)).toContain('does not allow localhost');

  const broken = await act(root, {
    action: 'run_command',
    command: 'echo oops; exit 4',
    background: true,
  });
  expect(broken.observation).toMatch(/Fix the cause shown in the log[^]*oops\n\[exit 4\]$/);
  expect(broken.commandExitCode).toBe(4);
});
