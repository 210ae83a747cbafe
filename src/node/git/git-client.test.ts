/*
 * Runs the git client against a local server with a login, and looks for the password in the
 * clone, in command lines and in errors. The server and one temporary folder serve the whole run,
 * so each clone takes a name of its own. Requests to the server fill `commandLines`, which the
 * first two tests read. The others cover ending a command, the environment, and cleaned errors.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { createServer, type AddressInfo } from 'node:net';
import { devNull, tmpdir } from 'node:os';
import { join } from 'node:path';
import tls from 'node:tls';

import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { startGitServer, type GitServer } from '../../../tests/peers/git-server';
import { createGit } from './git-client';
import { childEnv, gitAuthEnv, sanitizeGitError } from './git-environment';

const login = { username: 'octo', token: 'correct-horse-battery-staple' };
const encoded = Buffer.from(`${login.username}:${login.token}`).toString('base64');

let server: GitServer;
let folder: string;
/** The command lines of git at each request that the server received. */
const commandLines: string[] = [];

const commandLinesWith = (text: string): string[] =>
  execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes(text));

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'orvane-git-client-'));
  server = await startGitServer(login, () =>
    commandLines.push(...commandLinesWith(server.repository)),
  );
});

// `TMPDIR` puts the certificate bundle into the folder that is removed at the end, and the null
// device keeps out the global git settings of whoever runs the tests.
beforeEach(() => void vi.stubEnv('TMPDIR', folder).stubEnv('GIT_CONFIG_GLOBAL', devNull));
afterEach(() => void vi.unstubAllEnvs());

afterAll(() => {
  server.stop();
  rmSync(folder, { recursive: true, force: true });
});

test('clones and pushes with a password that shows up nowhere', async () => {
  await createGit(folder, 10_000, login).clone(server.repository, 'cloned');
  const clone = join(folder, 'cloned');
  expect(readFileSync(join(clone, 'README.md'), 'utf8')).toBe('Served by git\n');
  const git = createGit(clone, 10_000, login);
  await git.push('origin', 'HEAD:refs/heads/copy');
  expect(await git.listRemote(['--heads'])).toContain('refs/heads/copy');

  const repository = join(clone, '.git');
  // Read as latin1, each byte becomes one character, so binary files can be searched too.
  const files = readdirSync(repository, { recursive: true, encoding: 'utf8' })
    .map((name) => join(repository, name))
    .filter((path) => statSync(path).isFile())
    .map((path) => readFileSync(path, 'latin1'));
  // Without a recorded clone, the search below could pass on an empty list.
  expect(commandLines).toContainEqual(expect.stringContaining('git clone'));
  for (const secret of [login.token, encoded]) {
    expect([...files, ...commandLines].filter((text) => text.includes(secret))).toEqual([]);
  }
});

test('a wrong password fails at once, without a question and without showing it', async () => {
  const wrong = { ...login, token: 'wrong-horse' };
  const clone = createGit(folder, 10_000, wrong).clone(server.repository, 'refused');
  const error = sanitizeGitError(await clone.catch((reason: unknown) => reason), wrong);
  // After the refusal git wants to ask for a login, and `GIT_TERMINAL_PROMPT` turns that into this
  // error.
  expect(error.message).toContain('terminal prompts disabled');
  expect(`${error.stack} ${commandLines.join()}`).not.toContain(wrong.token);
});

// In the first row the limit of 1000 ms ends git, and 1000 / 1000 gives the "1 seconds" of the
// message. In the second the limit is 60 seconds, so the signal comes first, after one second.
test.each([
  ['stays silent', 1000, undefined, 'Git was ended after 1 seconds without a sign of life.'],
  ['is cancelled', 60_000, 1000, 'The operation was aborted due to timeout'],
])('a command that %s has ended with all that git started for it', async (...how) => {
  const [, blockTimeoutMs, cancelMs, message] = how;
  const silent = createServer(() => {});
  await new Promise<void>((resolve) => silent.listen(0, '127.0.0.1', resolve));
  const address = `http://127.0.0.1:${(silent.address() as AddressInfo).port}/silent.git`;
  const signal = cancelMs ? AbortSignal.timeout(cancelMs) : undefined;
  const git = createGit(folder, blockTimeoutMs, undefined, { signal });
  await expect(git.clone(address, 'silent')).rejects.toThrow(message);
  // The helper that git starts for HTTP has the address in its command line as well, so an empty
  // list means that both are gone.
  expect(commandLinesWith(address)).toEqual([]);
  silent.close();
});

test('git follows the settings of the environment', async () => {
  vi.stubEnv('GIT_CONFIG_COUNT', '1').stubEnv('GIT_CONFIG_KEY_0', 'core.sshCommand');
  vi.stubEnv('GIT_CONFIG_VALUE_0', 'ssh -4').stubEnv('GIT_SSH_COMMAND', 'ssh -6');
  const git = createGit(folder);
  // Index 0 is taken, so the client's three settings get 1 to 3 and the count becomes 4; numbering
  // from 0 would replace this one. "git config" reads settings alone, so "ssh -6" does not show.
  expect(await git.raw('config', 'core.sshCommand')).toBe('ssh -4\n');
});

test('git never asks, edits or pages, and trusts what the application trusts', () => {
  vi.stubEnv('EDITOR', 'vi').stubEnv('PAGER', 'less').stubEnv('GIT_ASKPASS', 'ask');
  const env = childEnv();
  expect(env).toMatchObject({ GIT_TERMINAL_PROMPT: '0', PATH: process.env['PATH'] });
  for (const name of ['EDITOR', 'PAGER', 'GIT_ASKPASS']) expect(env).not.toHaveProperty(name);

  const bundle = env['GIT_SSL_CAINFO'] ?? '';
  expect(statSync(bundle).mode & 0o777).toBe(0o600);
  const certificates = readFileSync(bundle, 'utf8').match(/BEGIN CERTIFICATE/g);
  expect(certificates).toHaveLength(tls.getCACertificates('default').length);
  // The path is remembered between calls, so a removed file has to be noticed and written again.
  rmSync(bundle);
  expect(statSync(childEnv()['GIT_SSL_CAINFO'] ?? '').isFile()).toBe(true);
});

test('credentials count when both parts are there', () => {
  expect(gitAuthEnv({ username: 'octo', token: ' \t' })).toEqual({});
  // With no address and no earlier count, the key stays plain `http` and the index starts at 0.
  expect(gitAuthEnv({ username: ' octo ', token: ` ${login.token}\n` })).toEqual({
    GIT_CONFIG_COUNT: '1',
    GIT_CONFIG_KEY_0: 'http.extraHeader',
    GIT_CONFIG_VALUE_0: `AUTHORIZATION: basic ${encoded}`,
  });
});

test('an error keeps nothing of the credentials', () => {
  const telling = new Error(`${login.token} and ${login.token}, sent as ${encoded}`);
  const cleaned = sanitizeGitError(telling, login);
  // The stack of the first error still holds the token, so cleaning its message alone would not
  // do.
  expect(cleaned).not.toBe(telling);
  expect(cleaned.message).toBe('[redacted] and [redacted], sent as [redacted]');

  const harmless = new Error('fatal: repository not found');
  expect(sanitizeGitError(harmless, login)).toBe(harmless);
  expect(sanitizeGitError('fatal', undefined)).toEqual(new Error('fatal'));
});
