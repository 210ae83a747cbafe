/*
 * Runs the service against real processes and real HTTP requests, with a fake desktop and a
 * temporary database around it. Each test gets a new task with a folder of its own, and a listener
 * that collects the published states in `told`. A test writes project files there, starts them
 * through runService, and checks the answers, the events, the opened addresses or the process
 * list. Afterwards the run is stopped, and no tracked process tree may be left.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, it, test } from 'vitest';

import { trackedProcessTrees } from '#node/processes/process-trees';
import { IPC_EVENTS } from '#shared/channels';
import type { TaskRunState } from '#shared/records/task';

import { installDesktop } from '../../../desktop/desktop';
import { createFakeDesktop } from '../../../desktop/fake-desktop';
import { eventBus } from '../../core/event-bus';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { taskRepo } from '../../database/repos/task-repo';
import { removeTask } from '../../task-commands/remove-task';
import { taskWorkspaceDir } from '../../tasks/task-workspace';
import { runService } from './run-service';

useTemporaryDatabase();

/**
 * Never reset, so no two tests share an id: runService keeps its runs by task id for as long as
 * the module is loaded.
 */
let tasks = 0;
let task: string;
let folder: string;
let opened: readonly string[];
let told: TaskRunState[];
let stopListening: () => void;

beforeEach(() => {
  const desktop = createFakeDesktop();
  opened = desktop.system.openedAddresses;
  installDesktop(desktop);
  task = `TK${++tasks}`;
  folder = taskWorkspaceDir(task);
  mkdirSync(folder, { recursive: true });
  told = [];
  stopListening = eventBus.on(IPC_EVENTS.taskRun, ({ payload }) => told.push(payload));
});

afterEach(async () => {
  await runService.stop(task);
  stopListening();
  await expect.poll(trackedProcessTrees).toEqual([]);
});

const write = (files: Record<string, string>) => {
  for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content);
};

/** The status and the body, for a path that is sent as it is written. */
function fetchRaw(
  url: string,
  path = '/',
  method = 'GET',
  headers: Record<string, string> = {},
): Promise<string> {
  const { port, search } = new URL(url);
  const given = { host: `localhost:${port}`, ...headers };
  // fetch would turn /docs/../a into /a before sending, so the path goes into the options as text.
  // The query of the address is added because a request without it is refused.
  const options = { host: '127.0.0.1', port, path: path + search, method, headers: given };
  return new Promise((resolve, reject) => {
    const request = get(options, (response) => {
      let body = '';
      response.setEncoding('utf8').on('data', (text) => (body += text));
      response.on('end', () => resolve(`${response.statusCode} ${body}`));
    });
    request.on('error', reject);
  });
}

/**
 * A process that has ended but was not yet collected by its parent is still listed, with a state
 * that begins with Z, and must not count as running.
 */
const running = (mark: string) =>
  execFileSync('ps', ['-eo', 'stat=,args='], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes(mark) && !line.startsWith('Z'));

/** Says nothing, and starts a process that ignores requests to end. */
const SERVER = `
  require('node:child_process').spawn('sh', ['-c', 'trap "" TERM; while :; do sleep 1; done; : MARK']);
  require('node:http')
    .createServer((_, response) => response.end('hello'))
    .listen(process.env.PORT, process.env.HOST);`;

test('two clicks start one process tree, and stopping leaves nothing of it', async () => {
  const script = { scripts: { dev: 'node server.js' } };
  // The folder's path ends up in the child's no-op `:` command, so that ps can tell this test's
  // child from others.
  write({ 'package.json': JSON.stringify(script), 'server.js': SERVER.replace('MARK', folder) });
  // The first call enters its promise in `starting` before it gives up control, so the second one
  // waits for the same start.
  const [one, other] = await Promise.all([runService.run(task), runService.run(task)]);
  expect(one).toEqual(other);
  // The server prints nothing, so its address becomes known only when the probe of the given port
  // gets an answer.
  await expect.poll(() => runService.status(task)?.url).toMatch(/:\d{4,}$/);
  const { url } = runService.status(task)!;
  expect(await fetchRaw(url!)).toBe('200 hello');
  expect(running(`: ${folder}`)).toHaveLength(1);
  expect((await runService.run(task)).pid).toBe(told.at(-1)?.pid);
  // Once when the server was reached, for both clicks together, and once for the third call, which
  // only shows the run again.
  expect(opened).toEqual([url, url]);

  await runService.stop(task);
  expect(running(`: ${folder}`)).toEqual([]);
  await expect(fetchRaw(url!)).rejects.toThrow();
  expect(told.at(-1)).toMatchObject({ status: 'stopped', message: 'Stopped.', pid: null });
  expect(runService.status(task)).toBeNull();
});

test('a run that was replaced says nothing any more', async () => {
  const start = (command: string) =>
    runService.startService(task, { command, cwd: folder, readyTimeoutMs: 300 });
  // Still writes a line and exits with 3 when asked to end; neither may show up in the events or
  // logs of its successor.
  const first = start('trap "echo late; exit 3" TERM; echo first; while :; do sleep 0.1; done');
  expect(await first).toMatchObject({ status: 'running', port: null, logs: ['first'] });
  expect(await start('echo second; sleep 60')).toMatchObject({ status: 'running' });
  const labels = told.map(({ label }) => label.includes('second'));
  // false sorts before true, so the order is unchanged only if no event of the first run follows
  // one of the second: [false, true, false] would fail.
  expect(labels).toEqual([...labels].sort());
  expect(runService.list()).toMatchObject([{ status: 'running', logs: ['second'] }]);
});

it.each([
  ['exit 0', { status: 'exited', exitCode: 0, pid: null }],
  [
    'echo one; echo "Error: two"; exit 2',
    {
      status: 'failed',
      message: 'The process exited with code 2 before it became reachable.',
      logs: ['Error: two', '--- last lines ---', 'one'],
    },
  ],
  [
    // The address arrives in two pieces.
    'printf "\\033[32mat http://127.0.0.1:45"; sleep 0.02; echo "67/x"; sleep 60',
    { status: 'ready', port: 4567, url: 'http://127.0.0.1:4567/x', exitCode: null },
  ],
])('a service of %j answers how it went', async (command, result) => {
  expect(await runService.startService(task, { command, cwd: folder })).toMatchObject(result);
  expect(opened).toEqual([]);
});

test('pages are served from their folder alone', async () => {
  write({ 'index.html': 'home', 'a.wasm': '' });
  mkdirSync(join(folder, 'docs'));
  write({ 'docs/index.html': 'docs' });
  symlinkSync('/etc/hostname', join(folder, 'link'));
  symlinkSync('/etc', join(folder, 'etc'));
  const { url, message } = await runService.run(task);
  expect([opened, message]).toEqual([[url], `Serving task-${task} at ${url}`]);
  const answers = await Promise.all(
    [
      '/',
      '/docs',
      '/any/route',
      '/docs/../a',
      '/%2e%2e/x',
      '/..%5cx',
      '/%',
      '/link',
      '/etc/passwd',
    ].map((path) => fetchRaw(url!, path)),
  );
  // In the order of the paths: an unknown route gets the home page, three ways to step out of a
  // folder are refused, a lone % cannot be decoded, and both links lead outside.
  expect(answers).toEqual([
    '200 home',
    '200 docs',
    '200 home',
    ...Array(3).fill('403 Forbidden'),
    '400 Bad request',
    ...Array(2).fill('403 Forbidden'),
  ]);
  expect(await fetchRaw(url!, '/', 'POST')).toBe('405 Method not allowed');
});

test('a preview shows no secrets, and nothing to those who were not given its address', async () => {
  write({ 'index.html': 'home', '.env': 'PASSWORD=1', 'a.js': 'script' });
  mkdirSync(join(folder, '.git'));
  write({ '.git/config': 'secret' });
  symlinkSync('.env', join(folder, 'link'));
  const url = (await runService.run(task)).url!;
  // Decoded, /%2egit is /.git, and /a/..%2f.env comes down to /.env. The link stays inside the
  // folder but leads to a hidden file.
  for (const path of ['/.env', '/.git/config', '/%2egit/config', '/a/..%2f.env', '/link']) {
    expect(await fetchRaw(url, path)).toBe('403 Forbidden');
  }
  const { origin, host } = new URL(url);
  expect(await fetchRaw(origin)).toMatch(/^403 This preview/);
  expect(await fetchRaw(url, '/', 'GET', { host: 'evil.example' })).toMatch(/^403 This preview/);
  const page = await fetch(url);
  const [cookie = ''] = page.headers.getSetCookie();
  expect(cookie).toMatch(/; HttpOnly; SameSite=Strict$/);
  // Only the name and value go back, without the attributes, and after a foreign cookie, so the
  // server has to find its own among several. It stands in for the query that origin lacks.
  const headers = { host, cookie: `other=1; ${cookie.split(';')[0]}` };
  expect(await fetchRaw(origin, '/a.js', 'GET', headers)).toBe('200 script');

  taskRepo.create({ id: task, name: 'Site', workflowId: 'any', status: 'COMPLETED' });
  removeTask(task);
  await expect
    .poll(() =>
      fetch(url).then(
        () => true,
        () => false,
      ),
    )
    .toBe(false);
});

test('tells what is missing', async () => {
  await expect(runService.run(task)).rejects.toThrow('Nothing runnable was detected');
  await expect(runService.run('none')).rejects.toThrow('This task has no workspace to run yet.');
  expect(await runService.suggestStartCommand(folder)).toBeNull();
  // One main.py is enough for the plain Python detector; whether python or python3 is suggested
  // depends on what the machine has on its PATH.
  write({ 'main.py': '' });
  expect(await runService.suggestStartCommand(folder)).toEqual({
    command: expect.stringMatching(/^python3? main.py$/),
    cwd: folder,
    label: expect.stringMatching(/^python3? main.py$/),
    port: expect.any(Number),
  });
});
