/*
 * Drives `reachAddress`, `reachRemote` and `openRepository` with the real git against two local
 * servers: one that asks for a login, and one of somebody else that notes what reaches it. The
 * clones share one temporary folder, so each needs a name of its own. `commandLines` and `logins`
 * are never emptied, so order counts: the redirect test expects `logins` to be empty, and the
 * submodule test after it fills it.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { devNull, tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { startGitServer, type GitServer } from '../../../tests/peers/git-server';
import { reachAddress, reachRemote } from './reach-remote';
import { openRepository } from './repository';

const credentials = { username: 'octo', token: 'correct-horse-battery-staple' };

let server: GitServer;
let folder: string;
const commandLines: string[] = [];

/** A server of somebody else, with the login that each of its requests brought. */
const foreign = createServer((request, response) => {
  // A request without a login is noted too, as undefined, so the length of `logins` tells how many
  // requests came.
  logins.push(request.headers.authorization);
  response.writeHead(404).end();
});
const logins: unknown[] = [];
/**
 * A function, because the port is known only once the server listens.
 */
const foreignAddress = () => `http://127.0.0.1:${(foreign.address() as AddressInfo).port}`;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'orvane-remote-'));
  // Each call keeps the command lines of the processes that run at that moment, where a login
  // passed as an argument would show.
  server = await startGitServer(credentials, () =>
    commandLines.push(execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' })),
  );
  await new Promise<void>((resolve) => foreign.listen(0, '127.0.0.1', resolve));
});
// Global settings of whoever runs the tests, such as a credential helper, could otherwise supply a
// login.
beforeEach(() => void vi.stubEnv('GIT_CONFIG_GLOBAL', devNull));
afterAll(() => {
  server.stop();
  foreign.close();
  rmSync(folder, { recursive: true, force: true });
});

const cloneFrom = (address: string, name: string, login?: typeof credentials) =>
  reachAddress(address, { folder, credentials: login }, (git, plain) =>
    git.raw('clone', '--progress', plain, name),
  );

test('a login in an address reaches the server, and neither command lines nor settings', async () => {
  await cloneFrom(server.repository.replace('//', '//octo:correct-horse-battery-staple@'), 'own');
  const clone = join(folder, 'own');
  expect(readFileSync(join(clone, '.git/config'), 'utf8')).toContain(
    `url = ${server.repository}\n`,
  );

  // The same for a repository that somebody cloned with it.
  const git = openRepository(clone);
  const address = server.repository.replace('//', '//octo:correct-horse-battery-staple@');
  // Puts the login back into the settings, so `remoteAddress` returns it. `reachAddress` then
  // splits it off and maps the written address to the plain one with `insteadOf`.
  await git.raw('remote', 'set-url', 'origin', address);
  await reachRemote('origin', { folder: clone, pushes: true }, (remote) =>
    remote.raw('push', 'origin', 'HEAD:refs/heads/copy'),
  );
  await reachRemote('origin', { folder: clone }, (remote) => remote.raw('fetch', 'origin'));
  // The helper that git starts for HTTP must be in the lists, or the missing token below would
  // prove nothing.
  expect(commandLines.join()).toContain('remote-http');
  expect(commandLines.join()).not.toContain(credentials.token);
});

test('a login follows a redirect within its server, and none to another', async () => {
  server.redirects.set('/moved', '/project.git').set('/away', `${foreignAddress()}/project.git`);
  const { origin, host } = new URL(server.repository);
  // The first attempt fails with the redirect. `newAddress` then looks up where `/moved` leads,
  // and the second attempt clones from there.
  await cloneFrom(`${origin}/moved`, 'moved', credentials);
  await cloneFrom(`${origin.replace('//', '//octo:correct-horse-battery-staple@')}/moved`, 'too');
  expect(existsSync(join(folder, 'moved/README.md'))).toBe(true);

  await expect(cloneFrom(`${origin}/away`, 'away', credentials)).rejects.toThrow(
    `${host} sends git on to ${new URL(foreignAddress()).host}`,
  );
  // Not even a request without a login may arrive: `beforeHop` throws before the hop is made.
  expect(logins).toEqual([]);
});

test('submodules of another server do not get the login', async () => {
  await cloneFrom(server.repository, 'parent', credentials);
  const parent = join(folder, 'parent');
  writeFileSync(
    join(parent, '.gitmodules'),
    `[submodule "theirs"]\n  path = theirs\n  url = ${foreignAddress()}/theirs.git\n`,
  );
  const commit = execFileSync('git', ['-C', parent, 'rev-parse', 'HEAD'], { encoding: 'utf8' });
  const git = openRepository(parent);
  // Mode 160000 marks a submodule in the index. The commit only has to be a well-formed id, since
  // the clone of "theirs" fails before it is looked up.
  await git.raw('update-index', '--add', '--cacheinfo', `160000,${commit.trim()},theirs`);
  const update = reachRemote('origin', { folder: parent, credentials }, (remote) =>
    remote.raw('submodule', 'update', '--init'),
  );
  await expect(update).rejects.toThrow('theirs');
  // `every` is true for an empty list, so this makes sure that git did ask the other server.
  expect(logins.length).toBeGreaterThan(0);
  expect(logins.every((login) => login === undefined)).toBe(true);
});

test('a refused login is told as one', async () => {
  const { host } = new URL(server.repository);
  const wrong = cloneFrom(server.repository, 'wrong', { username: 'octo', token: 'wrong-horse' });
  await expect(wrong).rejects.toThrow(`${host} did not accept the user name and token for`);
  await expect(cloneFrom(server.repository, 'none')).rejects.toThrow(
    `${host} asks for a user name and a token for ${server.repository}. Enter both.`,
  );
});

test('a folder cannot name a program that runs when git looks at it', async () => {
  const opened = join(folder, 'opened');
  execFileSync('git', ['init', '--quiet', opened]);
  const trace = join(folder, 'it-ran');
  // Git runs this setting as a command during `status`, and the file it touches gives it away.
  execFileSync('git', ['-C', opened, 'config', 'core.fsmonitor', `touch ${trace}; false`]);
  await openRepository(opened).status();
  expect(existsSync(trace)).toBe(false);
  // Plain git does run the program, which shows that the setting works. This has to come last,
  // because the file stays once it is there.
  execFileSync('git', ['-C', opened, 'status'], { stdio: 'ignore' });
  expect(existsSync(trace)).toBe(true);
});
