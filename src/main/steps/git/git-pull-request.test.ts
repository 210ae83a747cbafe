/*
 * Tests the opening of pull and merge requests against a local git host that records what it is
 * sent. The first test goes through the whole step in a real repository, the second calls the
 * GitLab function directly. The last two check without a server how a remote address is read and
 * which host a token of the environment may go to. The host is shared, so its record carries over
 * from test to test.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';

import { type GitHost, startGitHost } from '../../../../tests/peers/git-host';
import { trustLocalServers } from '../../../../tests/peers/trust-local-servers';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { useGitRun } from './git-steps.fixture';
import { createGitlabMr, parseRemoteUrl, resolveToken } from './pull-request-host';

useTemporaryDatabase();
trustLocalServers();
const run = useGitRun();

let host: GitHost;
beforeAll(async () => {
  host = await startGitHost('valid');
});
afterAll(() => host.stop());

test('opens a pull request for the branch that is checked out', async () => {
  // Each call below runs the whole step again. Between the calls only the one obstacle is removed
  // that the last error named: no repository, no remote, then a source branch equal to the target.
  const open = (inputs: object = {}) =>
    run.step('GIT_PULL_REQUEST', { title: 'Add it', token: 'valid', ...inputs });
  await expect(open()).rejects.toThrow('Create pull request requires a Git repository at');
  run.shell(run.context.workspaceDir, 'git init -qb main');
  await expect(open()).rejects.toThrow('could not find remote "origin"');
  const address = `http://octo:secret@${host.host}/team/app.git`;
  run.shell(run.context.workspaceDir, `git remote add origin ${address}`);
  // No target is given, so `main` is assumed, which is also what is checked out.
  await expect(open()).rejects.toThrow('Source and target branch are both "main"');
  run.shell(run.context.workspaceDir, 'git checkout -qb work');

  // `True` counts as true in spite of its capital. The body has its placeholder filled in but
  // keeps the spaces around it.
  expect(await open({ draft: 'True', body: ' {{ task.name }} ' })).toEqual({
    pullRequest: {
      platform: 'github',
      url: 'https://git.example/team/app/pull/1',
      number: 1,
      head: 'work',
      base: 'main',
      title: 'Add it',
    },
  });
  // Compares the whole record, so no test before this one may open anything on the host.
  expect(host.opened).toEqual([
    { title: 'Add it', body: ' Sample task ', head: 'work', base: 'main', draft: true },
  ]);
  // The branch `work` has its pull request from the call above, so the host refuses a second one.
  // The message joins the host's summary with the details of its error list.
  await expect(open()).rejects.toMatchObject({
    name: 'NonRetryableError',
    message:
      'GitHub pull request creation failed: Validation Failed (A pull request already exists for work.; invalid)',
  });
  await expect(open({ token: 'old' })).rejects.toThrow('creation failed: Bad credentials');
  // The token in the environment is the one that this host accepts, and still the step asks for
  // one: it is meant for GitHub itself and not for a server at another address.
  vi.stubEnv('GITHUB_TOKEN', 'valid');
  await expect(open({ token: '' })).rejects.toThrow('needs a GitHub access token');
});

test('opens a merge request in a project below several groups', async () => {
  const project = { platform: 'gitlab', host: host.host, owner: 'group/sub', repo: 'app' } as const;
  const request = {
    title: 'T',
    body: 'B',
    head: 'work',
    base: 'main',
    draft: true,
    token: 'valid',
  };
  // The owner `group/sub` holds a slash, so the project's path has three parts. The number 2
  // follows the 1 of the pull request in the test above.
  expect(await createGitlabMr(project, request)).toEqual({
    url: 'https://git.example/group/sub/app/-/2',
    number: 2,
  });
  // GitLab has its own names for the fields: `body` arrives as `description`, `head` as
  // `source_branch` and `base` as `target_branch`.
  expect(host.opened.at(-1)).toEqual({
    title: 'T',
    description: 'B',
    source_branch: 'work',
    target_branch: 'main',
  });
  // GitLab gives its reason as a list, which is shown as JSON.
  await expect(createGitlabMr(project, request)).rejects.toThrow(
    'GitLab merge request creation failed: ["Another open merge request already exists: !2"]',
  );
});

test.each<[url: string, reference: object | undefined]>([
  [
    'git@GitLab.example.com:group/sub/project.git',
    { platform: 'gitlab', host: 'gitlab.example.com', owner: 'group/sub', repo: 'project' },
  ],
  [
    'http://a:b@git.example.com:8443/team/app',
    { platform: 'github', host: 'git.example.com:8443', owner: 'team', repo: 'app' },
  ],
  ['https://github.com/app.git', undefined],
  ['ssh://git@github.com/team/app.git', undefined],
])('reads %s', (url, reference) => expect(parseRemoteUrl(url)).toEqual(reference));

test('a token of the environment goes to the host that it is for', () => {
  // `GITLAB_HOST` is a full address with a slash at its end, yet it has to match the bare host
  // name `gitlab.team.example`.
  const env = { GH_TOKEN: 'hub', GITLAB_TOKEN: 'lab', GITLAB_HOST: 'https://gitlab.team.example/' };
  const tokenFor = (host: string, platform: 'github' | 'gitlab') =>
    resolveToken('', { host, platform }, env);
  // The host must match as a whole: `github.com.example` only begins like GitHub and gets an empty
  // text. Likewise `gitlab.example.com` gets none, though its platform is GitLab.
  expect(tokenFor('github.com', 'github')).toBe('hub');
  expect(tokenFor('github.com.example', 'github')).toBe('');
  expect(tokenFor('gitlab.com', 'gitlab')).toBe('lab');
  expect(tokenFor('gitlab.team.example', 'gitlab')).toBe('lab');
  expect(tokenFor('gitlab.example.com', 'gitlab')).toBe('');
  // A token that the step itself gives is used for whatever host the remote names, even one that
  // the environment's token is kept from.
  expect(resolveToken('own', { host: 'gitlab.example.com', platform: 'gitlab' }, env)).toBe('own');
});
