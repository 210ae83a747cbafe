/*
 * Checks how Markdown specs are read from a folder, named, numbered and linked to each other, and
 * how stored records are brought in line with them. The first test works on a real temporary
 * folder; the others pass strings and plain objects and leave the disk alone. The planning tests
 * build records and files with two small helpers whose defaults agree with each other, so a
 * difference in the plan comes from what a test sets itself.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { describe, expect, it, onTestFinished } from 'vitest';

import { specFileSlug } from '#shared/projects/file-slug';
import type { ProjectSpec } from '#shared/records/project';

import {
  nextSpecPrefix,
  readSpecFiles,
  resolveSpecReference,
  specContentHash,
  specDependsOn,
  specTitleFrom,
  uniqueSpecTitle,
} from './spec-files';
import { isEmptyPlan, planSpecSync } from './spec-sync-plan';

it('reads the specs of a folder, and tells an empty one from one that is away', async () => {
  const root = mkdtempSync(join(tmpdir(), 'specs-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  // The specs folder does not exist yet, so listing it fails and gives null, which callers can
  // tell from an empty list.
  expect(await readSpecFiles(root)).toBeNull();
  // A directory whose name ends in .md: it creates the specs folder on the way, and must not be
  // taken for a spec itself.
  mkdirSync(join(root, 'specs/folder.md'), { recursive: true });
  expect(await readSpecFiles(root)).toEqual([]);
  // Just the first is a spec: the extension may be in capitals, while the readme in whatever
  // letter case, dot files and other extensions are left out.
  for (const name of ['A.MD', 'readme.md', '.b.md', 'c.txt']) {
    writeFileSync(join(root, 'specs', name), name);
  }
  expect(await readSpecFiles(root)).toEqual([{ fileName: 'specs/A.MD', content: 'A.MD' }]);
});

// In order: closing number signs are cut off; a number sign in a code block is no heading; a
// second-level heading and a tag without a space give no title, so the file's name does; and `01-`
// without its number leaves nothing.
it.each([
  ['text\n# Data model ##\n', 'specs/01-a.md', 'Data model'],
  ['```sh\n# install\n```\n# Real', 'a.md', 'Real'],
  ['## Goal\n#tag', 'specs/03_user-auth.md', 'User auth'],
  ['', 'specs/01-.md', 'Untitled'],
])('%j in %s is called "%s"', (content, fileName, title) => {
  expect(specTitleFrom(content, fileName)).toBe(title);
});

it('names new files', () => {
  // A name without a number counts as 0, so the next is 1. Two digits are the least width and no
  // limit: 99 leads to `100-`.
  expect(['', 'specs/9-a.md', 'specs/99.b.md'].map((name) => nextSpecPrefix([name]))).toEqual([
    '01-',
    '10-',
    '100-',
  ]);
  // Titles are compared trimmed and without letter case, so both `login` and `login 2` are taken.
  expect(uniqueSpecTitle('login.md', ['Login', 'login 2 '])).toBe('login 3');
  expect(specFileSlug('Sign  in -- now!', 'spec')).toBe('sign-in-now');
  expect(specFileSlug('Вход', 'skill')).toBe('skill');
});

// An empty list gives [], which differs from the null of a text without usable front matter: one
// that does not start on the first line, or is not closed. The list below the key ends at `x: 1`,
// the first line that is no item.
it.each([
  ['---\ndepends-on: [01-data-model.md, "Sign in"]\n---\n# A', ['01-data-model.md', 'Sign in']],
  ["---\nother: 1\nDepends_On :\n  - 'a'\n  - b\nx: 1\n---", ['a', 'b']],
  ['\uFEFF---\r\ndepends-on: []\r\n---\r\n', []],
  ['# A\n---\ndepends-on: [b]\n---\n', null],
  ['---\ndepends-on: [b]\n', null],
])('%j depends on %j', (content, references) => {
  expect(specDependsOn(content)).toEqual(references);
});

it.each(['01-data-model.md', 'specs/data-model', 'data Model', '07-data-model.md'])(
  'finds a spec by "%s", also after it got another number',
  (reference) => {
    const spec = { fileName: 'specs/01-data-model.md', title: 'Data model' };
    // Stands first in the list below, so a lookup that just took the first spec would fail.
    const other = { fileName: 'specs/02-api.md', title: 'API' };
    expect(resolveSpecReference(reference, [other, spec])).toBe(spec);
    expect(resolveSpecReference(reference, [other])).toBeNull();
  },
);

describe('planSpecSync', () => {
  // The id is the file name, so an expected id shows which record was meant. Without `more` a
  // record is queued and has no hash.
  const row = (fileName: string, specOrder: number, more: Partial<ProjectSpec> = {}) =>
    ({ id: fileName, fileName, title: 'T', specOrder, status: 'queued', ...more }) as ProjectSpec;
  // The default content yields the title `T`, the same as that of a row, so no retitle comes up by
  // itself.
  const file = (fileName: string, content = '# T') => ({ fileName, content });

  it('finds nothing to do where all is the same', () => {
    const builtHash = specContentHash('# T\n');
    // `b.md` has no number and ranks by its record's order, 0, before `01-a.md` with 1. The line
    // ends of its file differ from the hashed text, but the hash evens them out.
    const rows = [row('specs/b.md', 0, { status: 'done', builtHash }), row('specs/01-a.md', 1)];
    const files = [file('specs/01-a.md'), file('specs/b.md', '# T\r\n')];
    expect(isEmptyPlan(planSpecSync(rows, files))).toBe(true);
  });

  it('tells what was added, removed, renamed, moved and edited', () => {
    const gone = row('specs/00-gone.md', 0);
    const edited = row('specs/01-a.md', 1, { status: 'done', builtHash: 'old' });
    const unhashed = row('specs/02-b.md', 2, { status: 'done', builtHash: null });
    // `new.md` has neither number nor record and goes last, to place 2. With `00-gone.md` away,
    // the numbers 1 and 2 become the places 0 and 1.
    const files = [
      file('specs/new.md', '# New'),
      file('specs/02-b.md', '# B'),
      file('specs/01-a.md'),
    ];
    expect(planSpecSync([gone, edited, unhashed], files)).toEqual({
      create: [{ fileName: 'specs/new.md', title: 'New', specOrder: 2 }],
      remove: [gone],
      rename: [],
      retitle: [{ id: unhashed.id, title: 'B' }],
      reorder: [
        { id: edited.id, from: 1, to: 0 },
        { id: unhashed.id, from: 2, to: 1 },
      ],
      edited: [edited],
      baseline: [{ id: unhashed.id, hash: specContentHash('# B') }],
    });
  });

  it('knows a spec again that got another number, letter case or name', () => {
    const names = ['specs/01-a.md', 'specs/02-b.md', 'specs/03-c.md', 'specs/04-d.md'];
    // Hashes the name as if it were the built content, so that `04-last.md`, whose content is that
    // very text, can be matched by hash alone.
    const rows = names.map((name, order) => row(name, order, { builtHash: specContentHash(name) }));
    const files = [
      file('specs/02-a.md'),
      file('specs/01-b.md'),
      file('specs/03-C.md'),
      file('specs/04-last.md', 'specs/04-d.md'),
    ];
    const plan = planSpecSync(rows, files);
    expect(plan).toMatchObject({ create: [], remove: [] });
    expect(plan.rename.map(({ id, fileName }) => `${id} ${fileName}`).sort()).toEqual([
      'specs/01-a.md specs/02-a.md',
      'specs/02-b.md specs/01-b.md',
      'specs/03-c.md specs/03-C.md',
      'specs/04-d.md specs/04-last.md',
    ]);
  });

  it('gives each of two names that differ in letter case a record of its own', () => {
    const rows = [row('specs/a.md', 0)];
    // `A.md` comes first on purpose: the exact match of `a.md` has to win before letter case is
    // ignored, or the record would go to the wrong file.
    const plan = planSpecSync(rows, [file('specs/A.md'), file('specs/a.md')]);
    expect(plan).toMatchObject({ create: [{ fileName: 'specs/A.md' }], remove: [], reorder: [] });
  });
});
