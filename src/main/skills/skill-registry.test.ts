/*
 * Tests how skills are named, split, found and written, the first two on plain strings and the
 * others on real files in a temporary data folder. `write` puts files there directly, past the
 * registry, so a test can plant broken skills. The registry looks at the folders at each call and
 * needs no reload.
 */
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { skillTemplate, splitFrontMatter, toSkillName } from '#shared/skills/skill-file';

import { getAppPaths } from '../core/paths';
import { useTemporaryDatabase } from '../database/database.fixture';
import { skillRegistry } from './skill-registry';

const data = useTemporaryDatabase();

const write = (root: string, folder: string, text: string) => {
  mkdirSync(join(root, folder), { recursive: true });
  writeFileSync(join(root, folder, 'SKILL.md'), text);
};

test('names come of any text', () => {
  // The last text would make 63 letters, a hyphen and `b`; the name stops before the hyphen.
  const texts = ['API Error Handling!', 'Café', 'Résumé builder', '?!', `${'a'.repeat(63)} b`];
  const names = ['api-error-handling', 'cafe', 're-sume-builder', '', 'a'.repeat(63)];
  expect(texts.map(toSkillName)).toEqual(names);
});

test('a front matter needs both of its lines', () => {
  const body = '# A\r\n';
  // A byte order mark, Windows line ends and a blank after the closing line are accepted, and the
  // body keeps its own line ends.
  expect(splitFrontMatter(`\uFEFF---\r\nname: a\r\n--- \r\n${body}`)).toEqual({
    frontMatter: 'name: a',
    body,
  });
  for (const text of ['---\nname: a\n', '---\n---\n', body]) {
    expect(splitFrontMatter(text)).toEqual({ frontMatter: null, body: text });
  }
});

test('skills of a project hide those for all, unless they are broken', () => {
  const root = join(data, 'shop');
  const own = join(root, '.orvane/skills');
  const global = join(getAppPaths().root, 'skills');
  write(global, 'review', skillTemplate('review', 'For all'));
  write(own, 'review', skillTemplate('review', 'For the\nshop'));
  write(global, 'test', skillTemplate('test', 'For all'));
  // Without a description this one is broken, so the global `test` shows through.
  write(own, 'test', '---\nname: test\n---\nNobody knows when to use it.');
  write(own, '2024', skillTemplate('2024', 'A year'));
  write(own, 'bomb', '---\na: &a [x, x]\nname: *a\ndescription: [*a, *a]\n---\n');
  // A `SKILL.md` that links to a file outside the skills folder must not be found, though its text
  // is valid.
  writeFileSync(join(data, 'secret.md'), skillTemplate('secret', 'Lies elsewhere'));
  mkdirSync(join(own, 'secret'));
  symlinkSync(join(data, 'secret.md'), join(own, 'secret/SKILL.md'));
  expect(skillRegistry.active(root).map(({ name, description }) => [name, description])).toEqual([
    ['2024', 'A year'],
    ['review', 'For the shop'],
    ['test', 'For all'],
  ]);
});

test('a skill is written in the place of the one that has its name', async () => {
  const root = join(data, 'blog');
  const own = join(root, '.orvane/skills');
  write(own, 'old-folder', skillTemplate('style', 'Old'));
  const skill = { name: 'style', description: 'New', body: 'Be brief.' };
  await skillRegistry.writeToProject(root, skill);
  expect(readFileSync(join(own, 'old-folder/SKILL.md'), 'utf8')).toContain('Be brief.');
  // No skill has this name, as the one in that folder is called `style`, so `writeToProject` goes
  // on to `create`, which stops at the existing folder.
  await expect(
    skillRegistry.writeToProject(root, { ...skill, name: 'old-folder' }),
  ).rejects.toThrow('already exists here');
  await expect(skillRegistry.writeToProject(root, { ...skill, name: '../x' })).rejects.toThrow(
    'Use lowercase letters',
  );
});
