/*
 * Exercises the branch lookup through the provider name that a form uses, and the parser of git's
 * listing on its own. The policy cases expect a refusal and no choices, the bad addresses expect a
 * fixed sentence, and the last test asks a git server that it starts itself.
 */
import { expect, it } from 'vitest';

import { normalizeGovernancePolicy } from '#shared/governance/governance-policy';

import { startGitServer } from '../../../../tests/peers/git-server';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { updateSettings } from '../../settings/settings';
import { resolveFormOptions } from './form-options';
import { parseRemoteHeads } from './remote-branches';

useTemporaryDatabase();

const lookUp = (address: string) => resolveFormOptions('git.remote-branches', address);

it('reads the names of branches', () => {
  const heads = Array.from({ length: 400 }, (_, index) => `1\trefs/heads/b${1000 + index}`);
  expect(parseRemoteHeads([...heads, heads[0]].join('\r\n'))).toHaveLength(300);
  // With "main" there are 401 names, of which 300 stay: "main" is picked first, then feature/b1000
  // to feature/b1298. Sorting puts "main" last again.
  const features = heads.map((head) => head.replace('heads/b', 'heads/feature/b'));
  const names = parseRemoteHeads([...features, '1\trefs/heads/main'].join('\n'));
  expect([names.length, names.at(0), names.at(-1)]).toEqual([300, 'feature/b1000', 'main']);
  expect(parseRemoteHeads('1\trefs/tags/v1\n2\trefs/heads/x/b\n3\trefs/heads/a')).toEqual([
    'a',
    'x/b',
  ]);
});

// Each address names the denied host in another form. In the last one the allowed host is only the
// user name before the "@".
it.each([
  'https://denied.example/a.git',
  'ssh://git@denied.example/a.git',
  'SSH://denied.example:22/a',
  'git@denied.example:a.git',
  'https://allowed.example@denied.example/a',
])('asks the policy about the host of %s', async (address) => {
  const governancePolicy = normalizeGovernancePolicy({
    mode: 'enforce',
    allowedOutboundHosts: ['allowed.example'],
  });
  updateSettings({ governancePolicy });
  const { options, error } = await lookUp(address);
  expect(options).toEqual([]);
  expect(error).toMatch(/^Policy denied network.request/);
});

it('says why there are no choices', async () => {
  expect(await lookUp(' ')).toEqual({ options: [] });
  // These lack a scheme that is accepted, and "git@host/a" lacks the colon after its host.
  for (const address of ['example.org/a.git', '--upload-pack=x', 'ext::sh -c x', 'git@host/a']) {
    expect((await lookUp(address)).error).toBe('That does not look like a repository address.');
  }
  expect((await resolveFormOptions('other', '')).error).toContain('does not provide.');
});

it('asks a repository, with the login that stands in its address', async () => {
  const server = await startGitServer({ username: 'ann', token: 'hunter22' });
  const { repository } = server;
  expect((await lookUp(repository)).error).toContain('needs credentials');
  // The same repository answers once the login stands between "//" and the host.
  expect(await lookUp(repository.replace('//', '//ann:hunter22@'))).toEqual({ options: ['main'] });
  server.stop();
});
