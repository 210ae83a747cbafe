/*
 * Tests the life of skills through the registry, on real folders and a temporary database:
 * creating, renaming, switching off, editing files, exporting and importing. Each test gets a
 * project folder of its own, while the database and its settings are shared by the whole file.
 * Archives are built with JSZip or come from the export itself, so packing and unpacking are
 * tested against each other.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';

import JSZip from 'jszip';
import { beforeEach, expect, test } from 'vitest';

import { skillTemplate } from '#shared/skills/skill-file';

import { useTemporaryDatabase } from '../database/database.fixture';
import { parseSkillFile } from './read-skill';
import { globalSkillsDir } from './skill-folders';
import { skillRegistry } from './skill-registry';

const data = useTemporaryDatabase();

let root: string;
let own: string;
/**
 * Gives "project-0", "project-1" and so on, so no test meets the project skills of another.
 */
let count = 0;
beforeEach(() => {
  root = join(data, `project-${count++}`);
  own = join(root, '.orvane/skills');
});

const write = (path: string, content: string | Uint8Array) => {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
};
const make = (name: string) =>
  skillRegistry.create({ scope: 'project', workspaceRoot: root, name, description: `Is ${name}` });

/**
 * Each call writes to the same "given.zip" in the project, so a second archive replaces the first.
 * The compression matters: it lets a huge file of zeros pass the limit on the packed size and
 * reach the one on what comes out.
 */
async function archiveOf(files: Readonly<Record<string, string | Uint8Array>>): Promise<string> {
  const zip = new JSZip();
  for (const [path, content] of Object.entries(files)) zip.file(path, content);
  const path = join(root, 'given.zip');
  write(
    path,
    await zip.generateAsync({
      type: 'uint8array',
      compression: 'DEFLATE',
      compressionOptions: { level: 1 },
    }),
  );
  return path;
}

test('a skill with faults tells of each', () => {
  const messages = (text: string) =>
    parseSkillFile(text, 'a').issues.map(({ severity, message }) => `${severity}: ${message}`);
  // The template itself must be free of issues, or each new skill would start with some.
  expect(messages(skillTemplate('a', 'Is a'))).toEqual([]);
  // Without a closing line this is no front matter at all, so the name in it is not seen either.
  expect(messages('---\nname: a\n')).toEqual([
    expect.stringContaining('error: SKILL.md must start with front matter'),
    expect.stringContaining('error: The front matter needs a "name"'),
    expect.stringContaining('error: The front matter needs a "description"'),
  ]);
  // Here the skill stays usable in form: a name unlike the folder "a", a description of 1,025
  // characters and an empty body only draw warnings.
  expect(messages(`---\nname: b\ndescription: ${'x'.repeat(1025)}\n---\n`)).toEqual([
    expect.stringContaining('warning: The name "b" differs'),
    expect.stringContaining('warning: The description is longer'),
    expect.stringContaining('warning: The skill has no instructions'),
  ]);
  // Only the first message is looked at. The broken YAML is read on as an empty map, so the
  // missing name and description are reported after it.
  expect(messages('---\nname: [\n---\nDo.')[0]).toMatch(
    /^error: The front matter is not valid YAML/,
  );
});

test('tools are read from a text or a list, but not from lists within it', () => {
  const toolsOf = (yaml: string) =>
    parseSkillFile(`---\n${yaml}\n---\n`, 'a').manifest.allowedTools;
  // The space inside the parentheses belongs to the tool and does not split it.
  expect(toolsOf('allowed-tools: Bash(git log:*), Read')).toEqual(['Bash(git log:*)', 'Read']);
  expect(toolsOf('allowed_tools: [Read, 5]')).toEqual(['Read', '5']);
  // Each level is a list that holds the one below twice, so the leaves double: 2 in `l1`, 4 in
  // `l2`, and 2 to the power of 30, over a billion, in `l30`. The YAML stays small because aliases
  // share one list. Flattening it would never end in useful time.
  const levels = Array.from(
    { length: 30 },
    (_, level) => `l${level + 1}: &l${level + 1} [*l${level}, *l${level}]`,
  );
  // The nested list is dropped whole, and the plain entry beside it is kept.
  expect(toolsOf(`l0: &l0 [x]\n${levels.join('\n')}\nallowed-tools: [Read, *l30]`)).toEqual([
    'Read',
  ]);
});

test('a skill that is switched off or broken gives way to the one for all', async () => {
  await skillRegistry.create({ scope: 'global', name: 'review', description: 'For all' });
  await make('review');
  // The ids that agents would get for this project, after switching off and shadowing.
  const counting = () => skillRegistry.active(root).map(({ id }) => id);
  expect(counting()).toEqual(['project:review']);
  skillRegistry.setEnabled('project:review', false);
  expect(counting()).toEqual(['global:review']);
  // Both stay in the list. The project's skill still comes first, but now it is the one that is
  // shadowed.
  expect(skillRegistry.list(root)).toMatchObject([
    { id: 'project:review', enabled: false, shadowed: true },
    { id: 'global:review', enabled: true, shadowed: false },
  ]);
  // The callback does nothing, so the folder stays where it is. That the skill counts again
  // afterwards shows that its switched-off mark went with the removal: a later skill of the same
  // name does not start switched off.
  await skillRegistry.remove('project:review', root, async () => {});
  expect(counting()).toEqual(['project:review']);
});

test('skills of another program count when the user wants them, and are only read', async () => {
  // Written straight to disk, as another program would do it, and not through the registry.
  write(join(root, '.claude/skills/lint/SKILL.md'), skillTemplate('lint', 'Lints'));
  const ids = () => skillRegistry.list(root).map(({ id }) => id);
  expect(ids()).not.toContain('claude-project:lint');
  skillRegistry.setIncludeClaude(true);
  expect(ids()).toContain('claude-project:lint');
  // Refused because of where the skill comes from; the empty content is not what the error is
  // about.
  await expect(skillRegistry.save('claude-project:lint', '', root)).rejects.toThrow(
    'make an editable copy',
  );
  // The way to an editable copy: the import takes the skill's own folder as its source and puts it
  // under the project.
  const { dir } = skillRegistry.detail('claude-project:lint', root);
  await skillRegistry.importFrom(dir, 'project', root);
  expect(skillRegistry.active(root).map(({ id }) => id)).toContain('project:lint');
  // The setting belongs to no project, so it would carry over into the tests that follow.
  skillRegistry.setIncludeClaude(false);
});

test('a skill never takes the name of its neighbour', async () => {
  await make('one');
  await make('two');
  const renamed = skillTemplate('two', 'Was one');
  // Saving a text with another name is a renaming, here onto a neighbour that exists.
  await expect(skillRegistry.save('project:one', renamed, root)).rejects.toThrow('already exists');
  // A free name is accepted. From then on it is taken, though no skill was ever created under it.
  await skillRegistry.save('project:one', skillTemplate('three', 'Was one'), root);
  await expect(make('three')).rejects.toThrow('already exists');
  expect(skillRegistry.list(root).map(({ name }) => name)).toEqual(
    expect.arrayContaining(['three', 'two']),
  );
});

test('files of a skill stay inside its folder', async () => {
  const { dir } = await make('notes');
  write(join(root, 'secret.txt'), 'SECRET');
  // The link lies inside the folder but leads out of it, so the path alone would look right.
  symlinkSync(join(root, 'secret.txt'), join(dir, 'link.txt'));
  // Four ways to miss: up and out, through a link, and twice the folder itself, which is no file
  // in it. Reading and writing must refuse each alike.
  for (const path of ['../../../secret.txt', 'link.txt', '.', '']) {
    await expect(skillRegistry.readFile('project:notes', path, root)).rejects.toThrow('outside');
    await expect(skillRegistry.writeFile('project:notes', path, 'x', root)).rejects.toThrow(
      'outside',
    );
  }
  const { files } = await skillRegistry.writeFile('project:notes', 'docs/a.md', 'Text', root);
  expect(files).toEqual(['docs/a.md']);
  // With the last argument set, the file has to be new. A file, a folder and the SKILL.md each
  // stand in the way.
  for (const path of ['docs/a.md', 'docs', 'SKILL.md']) {
    const added = skillRegistry.writeFile('project:notes', path, '', root, true);
    await expect(added).rejects.toThrow('already');
  }
  // The "./" in front makes the same file look different, so the check cannot compare the plain
  // text of the path.
  await expect(skillRegistry.deleteFile('project:notes', './SKILL.md', root)).rejects.toThrow(
    'delete the skill',
  );
  expect((await skillRegistry.deleteFile('project:notes', 'docs/a.md', root)).files).toEqual([]);
  // A zero byte and 0xff, which never occurs in UTF-8, make this no text.
  write(join(dir, 'picture.png'), Buffer.from([0x89, 0x50, 0, 0xff]));
  await expect(skillRegistry.readFile('project:notes', 'picture.png', root)).rejects.toThrow(
    'not plain text',
  );
});

test('an exported skill can be imported, and hides none that is there', async () => {
  await make('pack');
  await skillRegistry.writeFile('project:pack', 'scripts/run.sh', 'echo hi', root);
  // More than a list shows.
  for (let count = 0; count < 250; count++) write(join(own, `pack/data/${count}.txt`), '');
  // The 250 files are above the 200 that a listing shows, so an export that relied on the list
  // would lose 50.
  const archive = join(root, 'pack.zip');
  write(archive, await skillRegistry.exportZip('project:pack', root));
  // The project has a "pack" as well, but only the target folder counts, and there the name is
  // free.
  expect(await skillRegistry.importFrom(archive, 'global')).toEqual({
    imported: ['pack'],
    skipped: [],
  });
  expect(readFileSync(join(globalSkillsDir(), 'pack/scripts/run.sh'), 'utf8')).toBe('echo hi');
  expect(readdirSync(join(globalSkillsDir(), 'pack/data'))).toHaveLength(250);
  // The same archive again, now where the skill exists: it is skipped with a reason and does not
  // throw.
  expect(await skillRegistry.importFrom(archive, 'project', root)).toEqual({
    imported: [],
    skipped: [{ name: 'pack', reason: 'a skill with this name already exists' }],
  });
});

test('an archive brings all of its skills, wherever they lie in it', async () => {
  // Three skills below one common folder. The second has another name than its folder, and the
  // third a name that is not valid.
  const archive = await archiveOf({
    'all/x/SKILL.md': skillTemplate('x', 'X'),
    'all/y/SKILL.md': skillTemplate('renamed', 'Y'),
    'all/z/SKILL.md': skillTemplate('No Name', 'Z'),
    '__MACOSX/x/SKILL.md': '',
  });
  // "__MACOSX" is no second folder.
  expect(await skillRegistry.importFrom(archive, 'project', root)).toEqual({
    imported: ['x', 'renamed'],
    skipped: [{ name: 'z', reason: 'its name is not valid' }],
  });
});

test('an archive that leads out, or grows too large, brings nothing', async () => {
  // Valid by itself, so that only the second file of each archive can be the reason for the
  // refusal.
  const skill = { 'SKILL.md': skillTemplate('evil', 'Evil') };
  for (const [files, reason] of [
    [{ ...skill, '../evil.txt': 'x' }, 'outside its own folder'],
    [{ ...skill, zeros: new Uint8Array(51 * 1024 * 1024) }, 'more than 50 MB'],
  ] as const) {
    const archive = await archiveOf(files);
    await expect(skillRegistry.importFrom(archive, 'project', root)).rejects.toThrow(reason);
  }
  // Unpacking fails in the staging folder, before any skill is copied, so the valid SKILL.md does
  // not arrive either.
  expect(existsSync(join(own, 'evil'))).toBe(false);
});
