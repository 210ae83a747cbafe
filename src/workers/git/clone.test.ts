/*
 * Clones from a local Git server into temporary workspaces and checks what they hold after
 * success, refusal, a wrong token and a cancelled call. The tests share the server and the root
 * folder, while each gets a workspace of its own. `run` fills in the usual payload and gathers the
 * progress lines. The commit pushed in the second test stays on the server, so tests after it
 * clone that one too.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { devNull, tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import type { PayloadOf } from '#shared/worker-protocol';

import { startGitServer, type GitServer } from '../../../tests/peers/git-server';
import { clone } from './clone';

const credentials = { username: 'octo', token: 'correct-horse' };

let server: GitServer;
/**
 * The server reaches this through an arrow function, so a test can put another one in its place
 * after the start.
 */
let onRequest = () => {};
let root: string;
let workspaceDir: string;

beforeAll(async () => {
  server = await startGitServer(credentials, () => onRequest());
  root = mkdtempSync(join(tmpdir(), 'orvane-clone-'));
});
beforeEach(() => {
  // Keeps the global Git settings of the machine's user out of the tests.
  vi.stubEnv('GIT_CONFIG_GLOBAL', devNull);
  workspaceDir = mkdtempSync(join(root, 'workspace-'));
});
afterAll(() => {
  server.stop();
  rmSync(root, { recursive: true, force: true });
});

/**
 * A signal made of no others never aborts. Fields of the payload win over the usual ones, even
 * when they are undefined.
 */
const run = async (payload: Partial<PayloadOf<'git:clone'>>, signal = AbortSignal.any([])) => {
  const lines: string[] = [];
  // On a busy machine git has the time to tell how far it is.
  const progress = (line: string) => void (line.includes('%') || lines.push(line));
  const repositoryUrl = server.repository;
  const { repoDir } = await clone(
    { workspaceDir, repositoryUrl, credentials, ...payload },
    { progress, signal },
  );
  return { repoDir, lines };
};

/**
 * The order of readdir isn't guaranteed, hence the sorting.
 */
const files = (folder: string) => readdirSync(folder).sort();

test('a clone takes the place of an old checkout once it is whole', async () => {
  const repoDir = join(workspaceDir, 'repo');
  mkdirSync(repoDir);
  writeFileSync(join(repoDir, 'old.txt'), 'work');
  await expect(run({})).rejects.toThrow('Orvane does not delete what it did not make');
  const wrong = { ...credentials, token: 'wrong' };
  await expect(run({ replacesExisting: true, credentials: wrong })).rejects.toThrow('accept');
  expect([files(workspaceDir), files(repoDir)]).toEqual([['repo'], ['old.txt']]);

  // Left by a process that died.
  mkdirSync(join(workspaceDir, '.orvane-clone-0000'));
  // Name and token now stand in the address, and the separate credentials are cleared, so the
  // login has to use these. The progress line must show the address without them.
  const address = server.repository.replace('//', '//octo:correct-horse@');
  const answer = await run({
    replacesExisting: true,
    repositoryUrl: address,
    credentials: undefined,
  });
  expect(answer).toEqual({ repoDir, lines: [`Cloning ${server.repository}…`, 'Clone complete.'] });
  expect([files(workspaceDir), files(repoDir)]).toEqual([['repo'], ['.git', 'README.md']]);
});

test('the workspace itself is cloned into while it is empty, and pulled afterwards', async () => {
  const intoRoot = { cloneIntoWorkspaceRoot: true };
  expect((await run(intoRoot)).repoDir).toBe(workspaceDir);
  expect(files(workspaceDir)).toEqual(['.git', 'README.md']);
  const theirs = join(root, 'theirs');
  // The commit brings its own author, as the global settings are switched off.
  execFileSync('sh', [
    '-c',
    `git clone -q ${server.folder} ${theirs} && cd ${theirs} && echo new >new.txt && git add . &&
     git -c user.name=T -c user.email=t@example.org commit -qm New && git push -q`,
  ]);
  expect((await run(intoRoot)).lines).toEqual([
    'Repository already exists in task root; pulling latest changes...',
  ]);
  expect(files(workspaceDir)).toEqual(['.git', 'README.md', 'new.txt']);
  const heads = execFileSync('git', ['-C', workspaceDir, 'rev-parse', 'HEAD', 'origin/main'], {
    encoding: 'utf8',
  });
  // One distinct hash means that the pull has moved HEAD up to origin/main.
  expect(new Set(heads.trim().split('\n')).size).toBe(1);

  // Without .git this is just a folder with files in it, which has to be refused and left alone.
  rmSync(join(workspaceDir, '.git'), { recursive: true });
  await expect(run(intoRoot)).rejects.toThrow('Cannot clone into task root');
  expect(files(workspaceDir)).toEqual(['README.md', 'new.txt']);
});

test('a cancelled clone leaves nothing', async () => {
  const caller = new AbortController();
  // Runs while the clone is talking to the server: its one entry is in the workspace by then, so
  // the abort has something to clean up.
  onRequest = () => {
    expect(files(workspaceDir)).toHaveLength(1);
    caller.abort();
  };
  await expect(run({}, caller.signal)).rejects.toThrow();
  expect(existsSync(join(workspaceDir, 'repo'))).toBe(false);
  expect(files(workspaceDir)).toEqual([]);
});
