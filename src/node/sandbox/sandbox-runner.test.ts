/*
 * Checks how a sandbox is chosen for a project, which arguments a container gets, and how a
 * command in it ends. A small script takes the place of `docker` and `podman` at the front of
 * PATH, so no engine is needed. It appends each call to the file `calls`, which tests can read
 * back, and runs the command line of a container directly on this machine. One temporary folder
 * for each test holds the scripts and that record, and is the workspace as well.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';

import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import type { SandboxInfo } from '#shared/worker-calls/build';

import { buildContainerArgs } from './container-arguments';
import { execContainerCommand, resolveSandbox } from './sandbox-runner';

/**
 * Stands in for the programs of both engines: it writes down its arguments, and runs the command of a
 * container on this machine, without the preparation that only an image needs.
 */
const ENGINE = `#!/usr/bin/env node
const { appendFileSync } = require('node:fs');
const { spawnSync } = require('node:child_process');
const { basename, dirname, join } = require('node:path');
const args = process.argv.slice(2);
const engine = basename(process.argv[1]);
appendFileSync(join(dirname(process.argv[1]), 'calls'), JSON.stringify([engine, ...args]) + '\\n');
if (args[0] === 'version' && process.env.ORVANE_TEST_STOPPED?.includes(engine)) {
  console.error('x'.repeat(400) + 'Is the daemon running?');
  process.exit(1);
}
if (args[0] === 'run') {
  const line = args.at(-1).replace(/mkdir -p "\\$HOME.*unset MAVEN_CONFIG && /s, '');
  process.exit(spawnSync('sh', ['-c', line], { stdio: 'inherit' }).status ?? 1);
}
`;

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvane-engines-'));
  // The folders of the machine follow after it.
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env['PATH']}`);
  // Both get the same script, which learns from its own file name which engine it plays.
  for (const engine of ['docker', 'podman']) {
    writeFileSync(join(folder, engine), ENGINE);
    chmodSync(join(folder, engine), 0o755);
  }
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/**
 * One array for each call, in order, with the engine's name before its arguments. The file exists
 * only once an engine has been called.
 */
const calls = (): string[][] =>
  readFileSync(join(folder, 'calls'), 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line));

const UNAVAILABLE = { blocked: { tool: 'container-runtime', title: 'Container sandbox required' } };

// With both engines stopped, 'Container' with a capital still resolves to native, whereas
// 'container' is blocked when it cannot be had. 'Generic' brings no image of its own, so it needs
// one in the options.
it.each<[stopped: string, adapter: string, options: object, resolution: object]>([
  ['', 'Go', {}, { info: { engine: 'docker', image: 'golang:1.23-bookworm' } }],
  ['docker', 'React/Vue/Next', {}, { info: { engine: 'podman', image: 'node:22-bookworm' } }],
  ['', 'Generic', { image: ' alpine:3.20 ' }, { info: { image: 'alpine:3.20' } }],
  ['docker podman', 'Go', { mode: 'Container' }, { info: { mode: 'native' } }],
  ['', 'Go', { mode: 'native' }, { info: { mode: 'native', requestedMode: 'native' } }],
  [
    '',
    'Generic',
    { mode: 'auto' },
    { info: { fallbackReason: 'No compatible sandbox image for this project type.' } },
  ],
  ['docker', 'Go', { mode: 'container', engine: 'docker' }, UNAVAILABLE],
  ['', 'Generic', { mode: 'container' }, UNAVAILABLE],
])('without "%s", %s runs with %j as %j', async (stopped, adapter, options, resolution) => {
  // The script fails its `version` call when its name occurs in this variable, so "docker podman"
  // stops both.
  vi.stubEnv('ORVANE_TEST_STOPPED', stopped);
  expect(await resolveSandbox(adapter, options)).toMatchObject(resolution);
});

it('says why an engine is not ready', async () => {
  vi.stubEnv('ORVANE_TEST_STOPPED', 'docker');
  const { blocked } = await resolveSandbox('Go', { mode: 'container', engine: 'docker' });
  // The script writes 400 + 22 = 422 characters, of which the last 300 are kept: 278 times x and
  // the 22 of the question.
  expect(blocked?.summary).toMatch(
    /^docker is installed but not ready: x{278}Is the daemon running\?$/,
  );
});

const sandbox: SandboxInfo = {
  mode: 'container',
  requestedMode: 'auto',
  engine: 'podman',
  image: 'node:22-bookworm',
};
/**
 * A function, because `folder` is a new one for each test.
 */
const command = (line: string) => ({
  workspaceDir: folder,
  storageDir: join(folder, 'storage'),
  command: line,
  sandbox,
  timeoutMs: 20_000,
});

it('gives a container its folders, limits and variables', () => {
  // A shell cannot export a name with a hyphen, so 'MY-VAR' is dropped.
  const env = { _X1: 'secret', 'MY-VAR': 'no' };
  const resources = { memory: '2g', cpus: ' ' };
  // The user is given so that the result does not depend on who runs the test. With Podman, one
  // that is not root also brings `--userns=keep-id`.
  const args = buildContainerArgs({ ...command('npm test'), env, resources }, 'name', '1000:100');
  const options = args.slice(0, -1).join(' ');
  expect(options).toContain(
    `run --rm --init --name name --workdir /workspace --network bridge -v ${folder}:/workspace -v ${folder}/storage/home:/tmp/orvane-home -v ${folder}/storage/cache:/tmp/orvane-cache -e HOME=/tmp/orvane-home -e npm_config_cache=`,
  );
  // `--user` follows the memory directly: a blank `cpus` adds no option.
  expect(options).toMatch(
    / -e ORVANE_ENV__X1 --memory 2g --user 1000:100 --userns=keep-id node:22-bookworm sh -c$/,
  );
  // Variables are restored first, so that both the preparation and the command see them.
  expect(args.at(-1)).toMatch(/^export _X1="\$ORVANE_ENV__X1" && mkdir .* && npm test$/);
  expect(args.join()).not.toMatch(/secret|MY-VAR/);
});

it('runs a command to its end', async () => {
  const lines: string[] = [];
  // PATH travels under the prefixed name too, and the shell line exports it again before the
  // command runs.
  const run = {
    ...command('echo "$GREETING"; exit 3'),
    env: { GREETING: 'two\nlines', PATH: process.env['PATH'] ?? '' },
    progress: (line: string) => void lines.push(line),
  };
  expect(await execContainerCommand(run)).toEqual({ ok: false, output: 'two\nlines', exitCode: 3 });
  // Progress gets just the last line of a piece of output, so 'two' is not reported.
  expect(lines).toEqual(['Sandbox: podman run node:22-bookworm', 'lines']);
});

it('ends the container of a command that is cancelled or takes too long', async () => {
  const run = { ...command('echo begun; sleep 60'), timeoutMs: 2000 };
  // The blank line arises because 'begun' brings its own line break and another one precedes the
  // reason.
  expect(await execContainerCommand(run)).toEqual({
    ok: false,
    output: 'begun\n\nCommand timed out after 2s.',
  });
  // The name is at index 5, after the engine, `run`, `--rm`, `--init` and `--name`. The second
  // call must address that same container.
  const [[, , , , , name] = [], kill] = calls();
  expect(kill).toEqual(['podman', 'kill', name]);
  // A signal that has already fired keeps the process from starting, so the output is the reason
  // alone.
  const signal = AbortSignal.abort();
  expect((await execContainerCommand({ ...run, signal })).output).toBe('Command cancelled.');
});
