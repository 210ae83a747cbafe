/*
 * Runs the clone and push steps with git against a server repository and reads the outcome back
 * from that server's own log. One run goes through the whole test, so each push builds on the
 * commits and files that the earlier ones left behind.
 */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test, vi } from 'vitest';

import { useTemporaryDatabase } from '../../../database/database.fixture';
import { useWorkerPrograms } from '../../../workers/worker-programs.fixture';
import { LOGIN, useGitRun } from './git-steps.fixture';

vi.setConfig({ testTimeout: 60_000 });
useWorkerPrograms(useTemporaryDatabase(), { git: './git/entry.ts' });
const run = useGitRun();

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
  // Straight after the clone there is nothing to commit, so the step reports a skip instead of
  // failing, here even without a login.
  expect(await run.step('GIT_PUSH')).toMatchObject({
    gitPush: { pushed: false, skipped: true, reason: 'No changes to commit', files: [] },
  });

  run.write('project/new.txt', 'new');
  const hook = join(run.server.folder, 'hooks/pre-receive');
  // Git runs a hook only if it is executable, hence the mode. The exit code 1 refuses the whole
  // push, and git hands the echoed line to the client with "remote: " before it.
  writeFileSync(hook, '#!/bin/sh\necho "Not on a Friday."\nexit 1\n', { mode: 0o755 });
  await expect(run.step('GIT_PUSH', LOGIN)).rejects.toThrow('remote: Not on a Friday.');
  rmSync(hook);
  const { gitPush } = await run.step('GIT_PUSH', LOGIN);
  expect(gitPush).toMatchObject({ pushed: true, branch: 'main', files: ['new.txt'] });
  // The log starts with the newest commit. Comparing the whole text shows that the refused attempt
  // and its repetition left one commit between them, not two.
  expect(log()).toBe('Orvane Agent chore: apply Orvane task TK1\nServer First commit\n');

  // A branch that the clone does not follow: nothing is pushed twice.
  run.write('project/more.txt', 'more');
  const toReview = { ...LOGIN, branch: 'review', commitMessage: 'More for {{ task.id }}' };
  await run.step('GIT_PUSH', toReview);
  expect(log('review')).toMatch(/^Orvane Agent More for TK1\n/);
  // The same inputs again, with no file changed since, have to end in a skip.
  expect(await run.step('GIT_PUSH', toReview)).toMatchObject({ gitPush: { skipped: true } });
});
