/*
 * Runs the GitHub Pages step against a git server and checks the files and commits that land on
 * the gh-pages branch. One long test goes through a series of deployments on the same checkout,
 * where each result depends on what the earlier ones published. A table of remotes and domains
 * then checks how the public address is worked out.
 */
import { readdirSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import type { JsonRecord } from '#shared/workflow/json-value';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { LOGIN, useGitRun } from './git-steps.fixture';
import { githubPagesUrl } from './pages-site';

useTemporaryDatabase();
const run = useGitRun();

const published = () => run.shell(run.server.folder, 'git ls-tree -r --name-only gh-pages');
const deploy = async (inputs: JsonRecord = {}) =>
  (await run.step('GITHUB_PAGES_DEPLOY', { ...LOGIN, ...inputs }))['githubPages'];

test('builds the site and publishes what changed', async () => {
  const { workspaceDir } = run.context;
  const address = run.server.repository.replace('//', '//octo:correct-horse@');
  run.shell(workspaceDir, `git clone -q ${run.server.folder} app`);
  run.shell(join(workspaceDir, 'app'), `git remote set-url origin ${address}`);
  // Stands in for the result of a clone step, since this checkout was made by hand.
  run.context.bag.results.primaryRepository = { repoDir: join(workspaceDir, 'app') };
  const build = 'mkdir -p dist/app/browser && cp index.src dist/app/browser/index.html';
  run.write('app/package.json', JSON.stringify({ scripts: { build } }));
  run.write('app/index.src', 'Hello');
  run.write('app/dist/app/browser/old.js', '');
  run.write('secret.txt', 'Not for the world');
  // A link that leads out of the site to a file beside the repository. Its name must be missing
  // from the published files below.
  symlinkSync(join(workspaceDir, 'secret.txt'), join(workspaceDir, 'app/dist/app/browser/link'));

  // Without a build there is no index.html yet, only old.js and the link, so no folder is
  // recognised as a site.
  await expect(deploy({ buildCommand: '' })).rejects.toThrow('could not auto-detect a publish');
  await expect(deploy({ buildCommand: 'echo Broken && exit 3' })).rejects.toThrow(
    'Command failed: echo Broken && exit 3\nBroken',
  );
  expect(await deploy({ customDomain: 'https://example.org/' })).toMatchObject({
    deployed: true,
    publishDir: 'dist/app/browser',
    url: 'https://example.org/',
    files: ['.nojekyll', 'CNAME', 'index.html', 'old.js'],
  });
  expect(run.shell(run.server.folder, 'git show gh-pages:CNAME')).toBe('example.org');
  expect(run.context.lines).toContain('info: Building site for GitHub Pages: npm run build');

  const devDependencies = { tool: 'file:tool' };
  run.write('app/tool/package.json', JSON.stringify({ name: 'tool', version: '1.0.0' }));
  // This build succeeds only if the dependencies were installed before it. It produces the same
  // site as before, so nothing is deployed.
  const needy = { scripts: { build: `test -e node_modules/tool && ${build}` }, devDependencies };
  run.write('app/package.json', JSON.stringify(needy));
  expect(await deploy({ customDomain: 'example.org' })).toMatchObject({ deployed: false });

  run.shell(workspaceDir, 'rm app/dist/app/browser/old.js');
  // With clean off, old.js stays published although it is gone from the build. The files still
  // land at the top of the branch, not under app/browser.
  await deploy({ clean: 'false', publishDir: 'dist' });
  expect(published()).toBe('.nojekyll\nCNAME\nindex.html\nold.js\n');
  // The site stays on its domain.
  expect(await deploy()).toMatchObject({ files: ['old.js'], url: 'https://example.org/' });
  expect(await deploy()).toMatchObject({ deployed: false, reason: 'No changes to publish' });
  // Of all these deployments, only the first and the removal of old.js made a commit.
  expect(run.shell(run.server.folder, 'git log --format=%an gh-pages')).toBe(
    'Orvane Agent\nOrvane Agent\n',
  );
  for (const publishDir of ['/etc', '../..', 'none']) {
    await expect(deploy({ publishDir })).rejects.toThrow('does not exist or is not a directory');
  }
  // The failed deployments above must have cleared away their temporary folders too.
  expect(readdirSync(tmpdir()).filter((name) => name.startsWith('orvane-pages-TK1-'))).toEqual([]);
});

// A repository named after its owner is served at the root, whatever the case of the letters. A
// domain loses its scheme and trailing slashes and wins over the remote; an unknown host without
// one has no address.
test.each<[remote: string, domain: string, url: string | null]>([
  ['git@github.com:Ada/site.git', '', 'https://Ada.github.io/site/'],
  ['https://x:y@github.com/Ada/ada.github.io', '', 'https://Ada.github.io/'],
  ['https://git.example.com/Ada/site', '', null],
  ['https://git.example.com/Ada/site', 'HTTP://ada.example//', 'https://ada.example/'],
])('%s with the domain "%s" is seen at %s', (remote, domain, url) => {
  expect(githubPagesUrl(remote, domain)).toBe(url);
});
