/*
 * Runs the git service against real repositories, and asks git itself in a shell whether the
 * outcome is right. A fresh task and its folder are set before each test in `task` and `folder`,
 * which the helpers read when they are called. The shell also plays the other side: a second clone
 * that pushes first, or a bare repository to push to. The last two tests talk to a git server that
 * wants a login.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { devNull } from 'node:os';
import { join } from 'node:path';

import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { startGitServer } from '../../../../tests/peers/git-server';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { taskWorkspaceDir } from '../../tasks/task-workspace';
import { gitService as git } from './git-service';

useTemporaryDatabase();

let tasks = 0;
let task: string;
let folder: string;

const write = (path: string, content: string) => writeFileSync(join(folder, path), content);
const read = (path: string) => readFileSync(join(folder, path), 'utf8');
const inShell = (command: string) =>
  execFileSync('sh', ['-c', command], { cwd: folder, encoding: 'utf8' });

beforeEach(() => {
  // Neither the name nor the settings of whoever runs the tests may count: the agent signs only
  // where git finds no user name, and `pull.rebase` decides how a sync goes.
  vi.stubEnv('GIT_CONFIG_GLOBAL', devNull).stubEnv('GIT_CONFIG_SYSTEM', devNull);
  // The counter goes on from test to test, so that no two share a folder.
  task = `TK${++tasks}`;
  folder = taskWorkspaceDir(task);
  mkdirSync(folder, { recursive: true });
});

const statusOf = async () => {
  const { hasGit, changes, staged } = await git.gitStatus(task);
  const show = (files: typeof changes) => files.map(({ path, status }) => `${status} ${path}`);
  return { hasGit, changes: show(changes), staged: show(staged) };
};

const commitAll = async () => {
  await git.gitStageAll(task);
  await git.gitCommit(task, 'All');
};

test('a new repository leaves out secrets and what tools made', async () => {
  write('.env', 'KEY=secret');
  write('a.txt', 'one\n');
  mkdirSync(join(folder, 'node_modules'));
  write('node_modules/b.js', '');
  // Without a repository the status is an answer too, not an error.
  expect(await statusOf()).toEqual({ hasGit: false, changes: [], staged: [] });
  await git.gitInit(task);
  await commitAll();
  // The ignore file is itself committed, while `.env` and `node_modules` are missing.
  expect(inShell('git ls-files')).toBe('.gitignore\na.txt\n');
  expect(inShell('git log --format="%an <%ae>"')).toBe('Orvane Agent <agent@orvane.invalid>\n');
  // What the user commits later is not the agent's.
  expect(inShell('git config --local --get user.name || echo nobody')).toBe('nobody\n');
  // What git refuses comes back as a value with git's own words; the call does not reject.
  expect(await git.gitCommit(task, 'Nothing')).toMatchObject({
    success: false,
    error: expect.stringContaining('nothing to commit'),
  });
});

test('names of files are no patterns and no options', async () => {
  // Read as a pattern, `[ab].txt` would match `a.txt` too. Read as an option, `-f` would be no
  // file. The last name holds the arrow, quotes and spaces that git's readable status output uses
  // itself.
  for (const name of ['[ab].txt', 'a.txt', '-f', ' -> ü "x".txt']) write(name, 'old\n');
  await git.gitInit(task);
  // The four files and the new `.gitignore`.
  expect((await statusOf()).changes).toHaveLength(5);
  // The file is untracked, so discarding deletes it, and `a.txt` has to survive that.
  expect(await git.gitDiscard(task, '[ab].txt')).toEqual({ success: true });
  expect([existsSync(join(folder, '[ab].txt')), read('a.txt')]).toEqual([false, 'old\n']);

  for (const name of ['-f', ' -> ü "x".txt']) await git.gitStage(task, name);
  expect((await statusOf()).staged).toEqual(['added  -> ü "x".txt', 'added -f']);
  await git.gitUnstage(task, '-f');
  expect((await statusOf()).staged).toEqual(['added  -> ü "x".txt']);
  // A message that looks like an option is still a message.
  await git.gitCommit(task, '-m');
  write(' -> ü "x".txt', 'new\n');
  // The file is committed and unstaged since, so the staged side is the old text. Both texts end
  // in a line break, which gives the empty, unchanged second line.
  expect(await git.gitDiff(task, ' -> ü "x".txt')).toEqual({
    diffLines: [
      { type: 'deleted', content: 'old', originalLineNum: 1 },
      { type: 'added', content: 'new', modifiedLineNum: 1 },
      { type: 'normal', content: '', originalLineNum: 2, modifiedLineNum: 2 },
    ],
    originalContent: 'old\n',
    modifiedContent: 'new\n',
  });
  // Git knows this file by now, so it is restored rather than deleted.
  await git.gitDiscard(task, ' -> ü "x".txt');
  expect(read(' -> ü "x".txt')).toBe('old\n');
  // A path out of the workspace rejects the call, both as a file and as a repository.
  await expect(git.gitDiff(task, '../x')).rejects.toThrow('escapes');
  await expect(git.gitStatus(task, '../x')).rejects.toThrow('escapes');
});

test('compares what is staged with the last commit', async () => {
  write('a.txt', 'old\n');
  await git.gitInit(task);
  await commitAll();
  write('a.txt', 'new\n');
  write('b.txt', 'b\n');
  await git.gitStageAll(task);
  const originalOf = async (path: string, sinceCommit?: boolean) =>
    (await git.gitDiff(task, path, undefined, sinceCommit)).originalContent;
  // The index holds the new text and HEAD the old one, so the same file has two different
  // originals.
  expect([await originalOf('a.txt'), await originalOf('a.txt', true)]).toEqual(['new\n', 'old\n']);
  // HEAD does not have this file yet, and what does not exist is empty.
  expect(await originalOf('b.txt', true)).toBe('');
});

test('compares a file with a merge conflict with our own side', async () => {
  write('a.txt', 'old\n');
  await git.gitInit(task);
  await commitAll();
  inShell('git checkout -qb other');
  write('a.txt', 'theirs\n');
  await commitAll();
  // The dash goes back to the former branch, whose name depends on git's defaults.
  inShell('git checkout -q -');
  write('a.txt', 'ours\n');
  await commitAll();
  expect(await git.gitMerge(task, 'other')).toMatchObject({ success: false });
  // During the conflict there is no plain staged version, so the original comes from our side, and
  // the file on disk holds the marks.
  expect(await git.gitDiff(task, 'a.txt')).toMatchObject({
    originalContent: 'ours\n',
    modifiedContent: expect.stringContaining('<<<<<<<'),
  });
});

test.each([false, true])(
  'a conflict kept as current, or solved, is committed and pushed; pull.rebase is %s',
  async (rebases) => {
    const remote = `${folder}-remote`;
    // Another person's clone commits and pushes, which puts the remote ahead of the task's
    // repository.
    const inTheirs = (content: string) =>
      inShell(
        `cd ${folder}-theirs && git pull -q && echo ${content} >README.md && git add . &&
         git -c user.name=T -c user.email=t@example.org commit -qm ${content} && git push -q`,
      );
    // The empty first commit gives `main` something to point to before anyone pulls.
    inShell(
      `git init -q --bare -b main ${remote} && git clone -q ${remote} ${folder}-theirs 2>&1 &&
       cd ${folder}-theirs && git -c user.name=T -c user.email=t@example.org commit --allow-empty -qm Start && git push -q`,
    );
    inTheirs('Old');
    await git.gitClone(task, remote);
    const commitMine = async (content: string) => {
      write('README.md', content);
      await git.gitStage(task, 'README.md');
      await git.gitCommit(task, content.trim());
    };
    if (rebases) inShell('git config pull.rebase true');
    const name = rebases ? 'rebase' : 'merge';

    inTheirs('Theirs');
    await commitMine('Mine\n');
    expect((await git.gitSync(task)).error).toContain('CONFLICT (content)');
    // A conflicted file counts as a change only, though its sides are in the index.
    expect(await git.gitStatus(task)).toMatchObject({
      underWay: name,
      changes: [{ path: 'README.md', status: 'conflicted' }],
      staged: [],
    });
    expect((await git.gitCommit(task, '')).error).toContain('There is a conflict in README.md.');
    // Staged with its marks.
    await git.gitStageAll(task);
    // Adding the file settles the conflict for git, so the marks have to be looked for separately.
    expect((await git.gitCommit(task, '')).error).toContain('Its marks are still there.');
    // The four calls start together. That does no harm, since they refuse before their own command
    // runs.
    for (const ending of [
      git.gitUnstage(task, 'README.md'),
      git.gitUnstageAll(task),
      git.gitStash(task),
      git.gitCreateBranch(task, 'new', true),
    ]) {
      expect((await ending).error).toContain(`A ${name} is under way.`);
    }
    // "Current" is what HEAD holds, so that nothing is staged then.
    write('README.md', inShell('git show HEAD:README.md'));
    // In the merge HEAD holds `Mine`, in the rebase it holds `Theirs`, on which our commit is
    // being replayed.
    await git.gitStage(task, 'README.md');
    expect(await git.gitStatus(task)).toMatchObject({ underWay: name, changes: [], staged: [] });
    // The merge takes git's prepared message when none is given. In the rebase nothing of our
    // commit is left, so the message has nothing to name.
    expect(await git.gitCommit(task, rebases ? 'Ignored' : '')).toMatchObject({ success: true });
    expect(await git.gitStatus(task)).toEqual({ hasGit: true, changes: [], staged: [] });
    expect(await git.gitPush(task)).toEqual({ success: true });
    const pushed = () => inShell(`git -C ${remote} log -1 --format='%an: %s' main`).trim();
    // The rebase drops our emptied commit and the other person's stays on top. The merge makes a
    // commit of its own, signed by the agent.
    expect(pushed()).toBe(rebases ? 'T: Theirs' : `Orvane Agent: Merge branch 'main' of ${remote}`);

    // A rebase keeps the author of what it moves, and meets one conflict after the other.
    inTheirs('More');
    inShell('git config user.name Sam && git config user.email sam@example.org');
    await commitMine('First\n');
    await commitMine('Second\n');
    // The name changes between committing and syncing, so that the author shows who is credited.
    inShell('git config user.name Kim');
    expect((await git.gitSync(task)).error).toContain('CONFLICT (content)');
    // The rebase replays `First` and `Second` one by one and stops at both. The merge meets their
    // sum once.
    for (const content of rebases ? ['First, too\n', 'Both\n'] : ['Both\n']) {
      write('README.md', content);
      await git.gitStage(task, 'README.md');
      expect(await git.gitCommit(task, content.trim())).toMatchObject({ success: true });
    }
    expect(await git.gitSync(task)).toEqual({ success: true });
    // The replayed commit still belongs to Sam, while the merge commit is made by Kim.
    expect(pushed()).toBe(rebases ? 'Sam: Both' : 'Kim: Both');
  },
);

test('branches, stashes and the history', async () => {
  write('a.txt', 'one\n');
  await git.gitInit(task);
  await commitAll();
  const { current } = await git.gitBranches(task);
  expect(await git.gitCreateBranch(task, 'side', true)).toEqual({ success: true });
  write('a.txt', 'two\n');
  await git.gitStash(task);
  // The stash puts the committed text back, and popping it brings `two` back for the next commit.
  expect([read('a.txt'), await git.gitStashPop(task)]).toEqual(['one\n', { success: true }]);
  await git.gitStageAll(task);
  await git.gitCommit(task, 'Second');
  // Amending replaces the commit, so the history holds two in the end, not three.
  await git.gitAmend(task, 'Second\n\nwith more');
  await git.gitCheckoutBranch(task, current);
  expect(read('a.txt')).toBe('one\n');
  expect(await git.gitMerge(task, 'side')).toEqual({ success: true });
  expect(await git.gitBranches(task)).toEqual({
    current,
    branches: [current, 'side'].sort(),
    hasOrigin: false,
  });
  // Two commits exist: a limit of 1 leaves one over, and skipping 1 leaves none.
  expect(await git.gitHistory(task, 1)).toMatchObject({
    commits: [{ message: 'Second\n\nwith more', author_name: 'Orvane Agent' }],
    hasMore: true,
  });
  expect(await git.gitHistory(task, 20, 1)).toMatchObject({ commits: [{}], hasMore: false });
  // A branch name must not work as an option of `git merge`.
  expect(await git.gitMerge(task, '--abort')).toMatchObject({ success: false });
});

test('a repository is itself, whatever it calls its folders', async () => {
  await git.gitInit(task);
  mkdirSync(join(folder, 'repo'));
  write('repo/store.go', '');
  // An empty path names the workspace itself.
  expect(await git.gitStatus(task, '')).toMatchObject({ hasGit: true });
  await git.gitInit(task, 'repo');
  await git.gitStage(task, '.gitignore');
  expect(inShell('git diff --cached --name-only')).toBe('.gitignore\n');
});

test('repositories below the workspace are listed, but never one above it', async () => {
  // With no repository anywhere, the workspace itself is offered under its folder's name.
  expect(await git.listRepositories(task)).toEqual([{ path: '', name: `task-${task}` }]);
  // Dependencies and hidden folders hold repositories here as well, but they are not listed.
  for (const name of ['web', 'api', 'node_modules', '.old']) await git.gitInit(task, name);
  expect(await git.listRepositories(task)).toEqual([
    { path: 'api', name: 'api' },
    { path: 'web', name: 'web' },
  ]);
  await git.gitInit(task);
  mkdirSync(join(folder, 'plain'));
  write('plain/a.txt', '');
  // The file exists in `plain`, so only the missing repository can fail this. Git alone would look
  // further up and find the workspace's.
  expect(await git.gitStage(task, 'a.txt', 'plain')).toMatchObject({ success: false });
});

test('keeps the origin until all of another one is here', async () => {
  inShell('git init -q && git remote add origin ../known');
  const originOf = () => inShell('git remote get-url origin').trim();
  const origins = new Set<string>();
  const login = { username: 'octo', token: 'horse' };
  // The callback notes which origin is set while the server is being used; the set folds repeated
  // answers into one.
  const server = await startGitServer(login, () => void origins.add(originOf()));
  onTestFinished(() => server.stop());
  const address = server.repository.replace('//', '//octo:horse@');
  expect(await git.gitClone(task, address)).toEqual({ success: true });
  // The old origin holds during the transfer and the new one only afterwards, without the login
  // from the address.
  expect([...origins, originOf()]).toEqual(['../known', server.repository]);
});

test('works with a remote repository, and tells what went wrong in the words of git', async () => {
  const server = await startGitServer({ username: 'octo', token: 'correct-horse' });
  onTestFinished(() => server.stop());
  const address = server.repository.replace('//', '//octo:correct-horse@');
  // The hook makes the server turn down the push with a sentence of its own.
  const hook = join(server.folder, 'hooks/pre-receive');
  writeFileSync(hook, '#!/bin/sh\necho "Only reviewed work, please."\nexit 1\n', { mode: 0o755 });

  expect((await git.gitClone(task, `${server.repository}x`)).error).toMatch(
    /asks for a user name and a token for .* write both into its address/,
  );
  expect(await git.gitClone(task, address)).toEqual({ success: true });
  expect(read('README.md')).toBe('Served by git\n');
  expect(await git.gitBranches(task)).toMatchObject({ current: 'main', hasOrigin: true });
  // The token is used for the transfer but must not stay in the repository's settings.
  expect(read('.git/config')).not.toContain('correct-horse');

  write('README.md', 'Mine\n');
  await git.gitStageAll(task);
  await git.gitCommit(task, 'Mine');
  const refused = await git.gitPush(task);
  // The server's sentence comes first, and neither progress lines nor the token are in the
  // message.
  expect(refused.error).toMatch(/^remote: Only reviewed work, please\.\n/);
  expect(refused.error).not.toMatch(/correct-horse|Writing|%/);

  // With the hook gone, the next refusal is due to the other person's newer commit.
  rmSync(hook);
  inShell(
    `git clone -q ${server.folder} ../theirs && cd ../theirs && echo Theirs >README.md &&
     git -c user.name=T -c user.email=t@example.org commit -qam Theirs && git push -q`,
  );
  expect((await git.gitPush(task)).error).toContain('fetch first');
  expect((await git.gitSync(task)).error).toContain('CONFLICT (content)');
  expect((await statusOf()).changes).toEqual(['conflicted README.md']);
  write('README.md', 'Ours\n');
  await git.gitStage(task, 'README.md');
  expect(await git.gitCommit(task, 'Ours')).toMatchObject({ success: true });
  // A clone that fails leaves the origin as it was, so the sync below still reaches the first
  // server.
  expect(await git.gitClone(task, `${server.repository}x`)).toMatchObject({ success: false });
  expect(inShell('git remote get-url origin')).toBe(`${server.repository}\n`);
  expect(await git.gitSync(task)).toEqual({ success: true });
  expect(inShell(`git -C ${server.folder} log --format=%s main`)).toMatch(/^Ours\n/);
  // The new branch is unknown to the remote, and syncing creates it there.
  await git.gitCreateBranch(task, 'new', true);
  expect(await git.gitSync(task)).toEqual({ success: true });
  expect(inShell(`git -C ${server.folder} log --format=%s new`)).toMatch(/^Ours\n/);
});
