/*
 * Sets up repositories whose settings name programs, then reads them through `readRepository`,
 * `readStart` and `openRepository`. A program that runs leaves something called "ran" or a file
 * inside it, so the tests judge by what lies on the disk. Each test gets a folder of its own,
 * which also holds the global git settings.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { diffStatistics } from './diff-statistics';
import { readRepository } from './read-repository';
import { readStart } from './read-start';
import { openRepository } from './repository';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvane-foreign-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  // `arrange` writes a global filter, which lands in this file and not in the settings of whoever
  // runs the tests.
  vi.stubEnv('GIT_CONFIG_GLOBAL', join(folder, 'global'));
});

/** A repository that starts programs wherever git lets it: each leaves a file in "ran". */
const arrange = () =>
  execFileSync(
    'sh',
    [
      '-ec',
      `git config --global filter.shared.clean 'tr a-z A-Z'
       mkdir ran; git init -q sub; cd sub; echo x > a; git add .
       git -c user.name=T -c user.email=t@example.org commit -qm x; cd ..
       git init -q foreign; cd foreign; mkdir x; echo one > a.txt; echo one > b.loud
       git -c protocol.file.allow=always submodule --quiet add ../sub sub
       printf '*.txt filter=own diff=own\\n*.loud filter=shared\\n' > .gitattributes
       git add .; git -c user.name=T -c user.email=t@example.org commit -qm x
       ran() { printf 'touch %s/ran/%s; cat' "$1" "$2"; }
       for here in . sub; do (
         cd $here
         git config filter.own.clean "$(ran '${folder}' clean)"
         git config filter.own.process "$(ran '${folder}' process)"
         git config filter.own.required true
         git config filter.shared.clean "$(ran '${folder}' shared)"
         git config diff.external "$(ran '${folder}' external)"
         git config diff.own.textconv "$(ran '${folder}' textconv)"
         git config diff.own.command "$(ran '${folder}' command)"
         git config core.fsmonitor "$(ran '${folder}' monitor)"
         hooks=$(git rev-parse --git-path hooks); mkdir -p $hooks
         printf '#!/bin/sh\\ntouch ${folder}/ran/hook\\n' > $hooks/post-index-change
         chmod +x $hooks/post-index-change
       ); done
       echo two > a.txt; echo two > sub/a; sleep 0.01; touch b.loud`,
    ],
    { cwd: folder, stdio: ['ignore', 'inherit', 'pipe'] },
  );

test('looking at a foreign repository runs nothing that it names', async () => {
  // The filter "own" stands in the repository's settings alone, so `withoutOwnFilters` sets its
  // commands to empty and `required` to false. "shared" is also defined globally, so `tr a-z A-Z`
  // takes the place of the repository's command. The touched b.loud has a new time but the same
  // content, which makes git filter it again to compare.
  arrange();
  rmSync(join(folder, 'ran'), { recursive: true });
  // The folder has to exist: without it each `touch` would fail unseen, and `readdirSync` below
  // would throw.
  execFileSync('mkdir', [join(folder, 'ran')]);
  const place = join(folder, 'foreign');
  const git = await readRepository(place);
  // The submodule has changed files and names the same programs. Without this option git would
  // look for changes inside it, under settings that `withoutOwnFilters` did not read.
  const status = await git.raw('status', '--porcelain', '--ignore-submodules=dirty');
  // Proves that git did compare the files, so an empty "ran" does not come from git having done
  // nothing.
  expect(status).toContain(' M a.txt\n');
  expect((await diffStatistics(git)).files.map(({ file }) => file)).toContain('a.txt');
  const { signal } = new AbortController();
  await readStart(place, 1000, signal, ['blame', '--no-textconv', '--', 'a.txt']);
  // Each program touches a file with its own name, so a failure here lists which ones ran.
  expect(readdirSync(join(folder, 'ran'))).toEqual([]);
});

// An `ext::` address is a command that git starts to reach the other side. The repository allows
// that for itself, and the refusal has to win over its setting.
test('no command runs in place of a remote repository', async () => {
  execFileSync(
    'sh',
    [
      '-ec',
      `git init -q .; git config protocol.ext.allow always
       git config remote.origin.url 'ext::touch ${folder}/ran'`,
    ],
    { cwd: folder },
  );
  await expect(openRepository(folder).raw('fetch', 'origin')).rejects.toThrow("'ext' not allowed");
  // Here "ran" would be a file directly in the folder, not a folder of marks as above.
  expect(readdirSync(folder)).not.toContain('ran');
});
