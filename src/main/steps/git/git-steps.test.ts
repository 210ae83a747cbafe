/*
 * Runs the git steps against a real server and checks what they publish, what they log and what
 * arrives in the server's history. The steps of one test share a workspace, so each call builds on
 * the state that the earlier ones left, including the failed ones. Commits made through
 * commitThere play the part of other people who push in the meantime. The last test calls the git
 * worker directly instead of a step for status and commit.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { expect, onTestFinished, test } from 'vitest';

import { WORKER_OPS } from '#shared/worker-calls/operations';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { workerPool } from '../../workers/worker-pool';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { ownCommits } from '../../webhook/deliveries/own-commits';
import { LOGIN, useGitRun } from './git-steps.fixture';

useWorkerPrograms(useTemporaryDatabase(), { git: './git/entry.ts' });
const run = useGitRun();

/**
 * Reads the server's own repository, newest commit first, so a commit shows up only once its push
 * was accepted.
 */
const log = (branch = 'main') =>
  run.shell(run.server.folder, `git log --format="%an %s" ${branch}`);

test('what the agent changed arrives as one commit, also when the first push is refused', async () => {
  const { primaryRepository, repositories } = await run.clone();
  const { workspaceDir } = run.context;
  expect(repositories).toEqual([primaryRepository]);
  expect(primaryRepository).toMatchObject({
    name: 'project',
    url: run.server.repository,
    branch: null,
    workspaceDir,
    repoDir: join(workspaceDir, 'project'),
    reused: false,
    summary: { fileCount: 1 },
  });
  // Nothing is staged and the remote branch already contains HEAD, so the step ends before it
  // would need a login.
  expect(await run.step('GIT_PUSH')).toMatchObject({
    gitPush: { pushed: false, skipped: true, reason: 'No changes to commit', files: [] },
  });

  run.write('project/new.txt', 'new');
  // The hook refuses the push when the commit already exists locally, which leaves a commit
  // waiting for the next attempt.
  const hook = join(run.server.folder, 'hooks/pre-receive');
  writeFileSync(hook, '#!/bin/sh\necho "Not on a Friday."\nexit 1\n', { mode: 0o755 });
  await expect(run.step('GIT_PUSH', LOGIN)).rejects.toThrow('remote: Not on a Friday.');
  rmSync(hook);
  // Nothing is left to stage by now: new.txt is reported because it is in the waiting commit.
  const { gitPush } = await run.step('GIT_PUSH', LOGIN);
  expect(gitPush).toMatchObject({ pushed: true, branch: 'main', files: ['new.txt'] });
  // The repository is going to tell of it, and that must not start the same workflow again.
  const after = run.shell(run.server.folder, 'git rev-parse main').trim();
  expect(ownCommits.areIn({ headers: {}, body: { after }, raw: '' }, 'sample')).toBe(true);
  // Two lines prove that the retry pushed the first commit again and made no second one.
  expect(log()).toBe('Orvane Agent chore: apply Orvane task TK1\nServer First commit\n');
  // What the user commits there later is not the agent's.
  const config = join(run.context.workspaceDir, 'project/.git/config');
  // The agent's name may go into its commits, but not into the configuration of the repository,
  // where later commits by hand would pick it up.
  expect(readFileSync(config, 'utf8')).not.toContain('[user]');

  // A branch that the clone does not follow: nothing is pushed twice.
  run.write('project/more.txt', 'more');
  const toReview = { ...LOGIN, branch: 'review', commitMessage: 'More for {{ task.id }}' };
  await run.step('GIT_PUSH', toReview);
  expect(log('review')).toMatch(/^Orvane Agent More for TK1\n/);
  // Skipped only because the first push wrote the remote-tracking ref of "review" itself. Without
  // that ref, HEAD would still look unpushed.
  expect(await run.step('GIT_PUSH', toReview)).toMatchObject({ gitPush: { skipped: true } });
});

test('new files with keys stay here, examples of them do not', async () => {
  await run.clone();
  // Two names are protected, one is an example of a protected name, and one is plain. The umlaut
  // checks that names come back from git without quoting.
  const names = ['api/.env', 'api/.env.example', 'ä/server.key', 'a.txt'];
  for (const name of names) run.write(`project/${name}`, 'x');
  expect(await run.step('GIT_PUSH', LOGIN)).toMatchObject({
    gitPush: { pushed: true, files: ['a.txt', 'api/.env.example'] },
  });
  expect(run.context.lines.join('\n')).toContain('passwords: 2 new files: api/.env, ä/server.key');
});

test('a clone takes nothing from the user, and what is there can be reused', async () => {
  const theirFolder = mkdtempSync(join(tmpdir(), 'orvane-user-'));
  onTestFinished(() => rmSync(theirFolder, { recursive: true }));
  const own = join(theirFolder, 'project/novel.txt');
  mkdirSync(dirname(own));
  writeFileSync(own, 'Chapter 1');
  const { workspaceDir } = run.context;
  // Points the run at a folder with somebody's own work in it, where the place for the clone is
  // already taken by a folder that isn't a checkout.
  Object.assign(run.context, { workspaceDir: theirFolder });
  await expect(run.clone()).rejects.toThrow('Orvane does not delete what it did not make');
  await expect(run.clone({ workspaceMode: 'reuse-or-clone' })).rejects.toThrow(
    'because the folder already exists and is not a Git checkout.',
  );
  expect(readFileSync(own, 'utf8')).toBe('Chapter 1');

  // The first of two was cloned when the second failed: the next attempt starts afresh.
  const { repository } = run.server;
  // The first address can be cloned and the second, with an x at its end, doesn't exist. Both
  // attempts must fail with "not found"; an attempt that tripped over the leftover of the one
  // before would complain about the folder instead.
  const both = { repositoryUrl: `${repository.replace('project', './project')},${repository}x` };
  rmSync(dirname(own), { recursive: true });
  await expect(run.clone(both)).rejects.toThrow('not found');
  await expect(run.clone(both)).rejects.toThrow('not found');

  Object.assign(run.context, { workspaceDir });
  await expect(run.clone({ workspaceMode: 'reuse' })).rejects.toThrow('is not available at');
  await run.clone();
  run.write('project/kept.txt', '');
  // Counted so that the reuse below can be shown to send the server no request at all.
  const requests = run.server.requests.length;
  const { primaryRepository } = await run.clone({ workspaceMode: 'Reuse' });
  // One file from the repository plus kept.txt make two. The ordinary clone that follows starts
  // afresh and is back at one.
  expect(primaryRepository).toMatchObject({ reused: true, summary: { fileCount: 2 } });
  expect(run.server.requests).toHaveLength(requests);
  expect(await run.clone()).toMatchObject({ primaryRepository: { summary: { fileCount: 1 } } });
});

test('a login in the address serves the clone and the push, and is shown nowhere', async () => {
  const repositoryUrl = run.server.repository.replace('//', '//octo:correct-horse@');
  await run.step('REPOSITORY_CLONE', { repositoryUrl });
  run.write('project/by-login.txt', '');
  // No login is passed here: the push has to manage with the one that came in the address of the
  // clone.
  await run.step('GIT_PUSH');
  expect(log()).toMatch(/^Orvane Agent chore/);
  const { bag, lines, workspaceDir } = run.context;
  const config = readFileSync(join(workspaceDir, 'project/.git/config'), 'utf8');
  // Covers results, log lines and the git configuration at once, the three places where the
  // address could have been written.
  expect(JSON.stringify([bag, lines, config])).not.toContain('correct-horse');
});

test('a branch that is not there ends the clone at once', async () => {
  await expect(run.clone({ branch: 'nope' })).rejects.toMatchObject({
    name: 'NonRetryableError',
    message: 'The repository has no branch "nope". Choose one that it has.',
  });
});

test('a branch starts from a base that the clone does not hold', async () => {
  // The branch has to exist before the clone, which takes only one branch and so doesn't bring
  // "develop" along.
  run.commitThere('develop', 'developed.txt');
  await run.clone();
  const inputs = { ...LOGIN, branch: 'feature', baseBranch: 'develop', push: 'true' };
  expect(await run.step('GIT_BRANCH', inputs)).toMatchObject({
    gitBranch: { branch: 'feature', baseBranch: 'develop', created: true, pushed: true },
  });
  expect(run.context.lines.at(-1)).toBe(
    'info: Branch "feature" created and checked out and pushed.',
  );
  // The newest commit on the server's "feature" is the one from "develop", so the branch did start
  // there and not at main.
  expect(log('feature')).toMatch(/^T developed\.txt\n/);
  expect(await run.step('GIT_BRANCH', { branch: 'feature', checkout: 'false' })).toMatchObject({
    gitBranch: { created: false, checkedOut: false, pushed: false },
  });
  // A name with leading dashes would reach git as an option, so it is refused.
  await expect(run.step('GIT_BRANCH', { branch: '--force' })).rejects.toThrow('no name that git');
});

test('a branch that only the remote has is gone on with, so that its push is taken', async () => {
  await run.clone();
  // Made after the clone, so the local repository can't know of the branch and the step has to ask
  // the remote. A fresh local branch of that name would lack this commit, and the push would be
  // refused.
  run.commitThere('taken', 'theirs.txt');
  expect(await run.step('GIT_BRANCH', { ...LOGIN, branch: 'taken' })).toMatchObject({
    gitBranch: { created: false, checkedOut: true },
  });
  run.write('project/ours.txt', '');
  await run.step('GIT_PUSH', LOGIN);
  expect(log('taken')).toMatch(/^Orvane Agent .*\nT theirs\.txt/);
});

test('a repository that follows all branches goes on when one of them is deleted', async () => {
  const { workspaceDir } = run.context;
  // Cloned by hand into the workspace itself, because such a clone follows all branches, unlike
  // one from the clone step.
  run.shell(workspaceDir, `git clone -q ${run.server.folder} .`);
  run.commitThere('merged', 'theirs.txt');
  const published = await run.step('GIT_BRANCH', { branch: 'merged' });
  expect(published).toMatchObject({ gitBranch: { created: false, checkedOut: true } });
  run.shell(run.server.folder, 'git branch -qD merged');
  // The shell helper throws when a command fails. A fetch setting that names the deleted branch
  // would make this plain fetch fail, so getting through it is the check.
  run.shell(workspaceDir, 'git fetch -q');
});

test('a pull brings what others did, also to another branch', async () => {
  run.commitThere('main', 'before.txt');
  await run.clone();
  run.commitThere('main', 'pulled ü.txt');
  run.write('project/own.txt', '');
  // A local commit makes the two histories part, so the pull has to merge. The result still counts
  // one change, since the comparison starts at this commit and not at the point where they parted.
  run.shell(
    run.context.workspaceDir,
    'cd project && git add . && git -c user.name=A -c user.email=a@b.org commit -qm own',
  );
  expect(await run.step('GIT_PULL', LOGIN)).toMatchObject({
    gitPull: {
      remote: 'origin',
      branch: 'main',
      changes: 1,
      insertions: 1,
      files: ['pulled ü.txt'],
    },
  });
  // The branch isn't the one checked out, which is the case where a shallow clone first has to
  // fetch its full history.
  run.commitThere('side', 'side.txt');
  expect(await run.step('GIT_PULL', { ...LOGIN, branch: 'side' })).toMatchObject({
    gitPull: { files: expect.arrayContaining(['side.txt']) },
  });
});

test('conflicts that nobody solved are not pushed', async () => {
  await run.clone();
  run.commitThere('main', 'same.txt');
  run.write('project/same.txt', 'ours\n');
  // The refused push leaves its commit behind, and that commit is what the pull then conflicts
  // with: both sides added same.txt with different text.
  await expect(run.step('GIT_PUSH', LOGIN)).rejects.toThrow('fetch first');
  await expect(run.step('GIT_PULL', LOGIN)).rejects.toMatchObject({
    name: 'NonRetryableError',
    message: expect.stringContaining('CONFLICT'),
  });
  await expect(run.step('GIT_PUSH', LOGIN)).rejects.toThrow('nobody has solved yet, in same.txt');
  // Writing the file without markers is enough. Git still lists it as in conflict, but the step
  // finds no marker and stages it as solved.
  run.write('project/same.txt', 'both\n');
  expect(await run.step('GIT_PUSH', LOGIN)).toMatchObject({ gitPush: { files: ['same.txt'] } });
});

test('only the listed paths are pushed, and never a path outside', async () => {
  await run.clone();
  run.write('project/a.txt', '');
  run.write('project/b.txt', '');
  // "FALSE" in capitals also shows that the setting is read without regard to case.
  const some = (paths: string) => run.step('GIT_PUSH', { ...LOGIN, stageAll: 'FALSE', paths });
  await expect(some('../x')).rejects.toThrow('escapes');
  await expect(some(' ')).rejects.toThrow('requires at least one path');
  // No commit waits here, so the unknown path goes to git add, whose complaint reaches the user.
  await expect(some('gone.txt')).rejects.toThrow('did not match');
  expect(await some('a.txt')).toMatchObject({ gitPush: { files: ['a.txt'] } });
});

test('reads status, history, changes and the origin of lines', async () => {
  await run.clone();
  run.write('project/README.md', 'Changed\n');
  // The zero byte makes git treat the file as binary. It is staged while README.md isn't, so the
  // two columns of the status differ.
  run.write('project/ü.bin', '\0');
  run.shell(join(run.context.workspaceDir, 'project'), 'git add ü.bin');
  const inspect = async (inputs: object) =>
    (await run.step('GIT_INSPECT', { ...inputs }))['repositoryInspection'];

  expect(await inspect({})).toMatchObject({
    operation: 'status',
    repository: 'project',
    branch: 'main',
    tracking: 'origin/main',
    clean: false,
    files: [
      { path: 'README.md', index: ' ', workingTree: 'M' },
      { path: 'ü.bin', index: 'A', workingTree: ' ' },
    ],
    created: ['ü.bin'],
    modified: ['README.md'],
  });
  // "1.9" entries come out as one, and "Log" is taken in spite of its capital.
  expect(await inspect({ operation: 'Log', maxEntries: '1.9', path: 'README.md' })).toMatchObject({
    revision: 'HEAD',
    count: 1,
    commits: [{ authorEmail: expect.stringContaining('@'), subject: expect.any(String) }],
  });
  // Compared with HEAD, staged and unstaged changes both count, hence two files. The binary one
  // has no lines, so the single insertion is that of README.md and its own count of changes is
  // null.
  expect(await inspect({ operation: 'diff', revision: 'HEAD' })).toMatchObject({
    base: 'HEAD',
    changedFiles: 2,
    insertions: 1,
    files: [
      { file: 'README.md', changes: 2, binary: false },
      { file: 'ü.bin', changes: null, binary: true },
    ],
    patch: expect.stringContaining('\n+Changed\n'),
    truncated: false,
  });
  run.write('project/README.md', 'Long\n'.repeat(1000));
  // A limit of 10 is raised to 1000 characters. The file has 1000 lines of five characters, so the
  // patch is certain to be cut.
  expect(await inspect({ operation: 'diff', maxCharacters: 10 })).toMatchObject({
    patch: expect.stringMatching(/^[^]{1000}$/),
    truncated: true,
  });
  // Asked at HEAD, so the lines are those of the first commit and not the long text just written
  // to the workspace.
  const blame = { operation: 'blame', path: 'README.md', revision: 'HEAD', maxEntries: 1 };
  expect(await inspect(blame)).toMatchObject({
    truncated: true,
    lines: [{ line: 1, author: 'Server', summary: 'First commit', content: 'Served by git' }],
  });
  for (const revision of ['--output=x', 'HEAD;rm']) {
    await expect(inspect({ revision })).rejects.toThrow(`invalid revision "${revision}"`);
  }
});

test('knows the whole history of what the run has cloned', async () => {
  run.commitThere('main', 'a.txt');
  run.commitThere('main', 'b.txt');
  await run.clone();
  const inspect = async (inputs: { operation: string; revision?: string }) =>
    (await run.step('GIT_INSPECT', inputs))['repositoryInspection'];
  // HEAD~1 can only be resolved when the clone holds more than the latest commit. The log then
  // counts three: the first commit and the two added here.
  expect(await inspect({ operation: 'diff', revision: 'HEAD~1' })).toMatchObject({
    files: [{ file: 'b.txt' }],
  });
  expect(await inspect({ operation: 'log' })).toMatchObject({ count: 3 });
});

test('the worker commits and tells what changed in the usual checkout', async () => {
  const { workspaceDir } = run.context;
  // The worker calls below get no folder but the workspace, so the checkout has to be found under
  // this name.
  await run.clone({ repositories: [{ url: run.server.repository, name: 'repo' }] });
  run.write('repo/README.md', 'Changed');
  run.write('repo/new.txt', '');
  const { status, commit } = WORKER_OPS.git;
  // new.txt is untracked, and the worker's status names it in neither list.
  expect(await workerPool.call('git', status, { workspaceDir })).toEqual({
    current: 'main',
    modified: ['README.md'],
    created: [],
  });
  const author = { authorName: 'Ada', authorEmail: 'ada@example.org' };
  const made = await workerPool.call('git', commit, { workspaceDir, message: 'Both', ...author });
  // The hash that the worker answers with must be that of the newest commit, with the given
  // author.
  expect(run.shell(join(workspaceDir, 'repo'), 'git log -1 --format="%H %an %s"')).toBe(
    `${made.commit} Ada Both\n`,
  );
});
