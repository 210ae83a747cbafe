/*
 * Brings skills from a folder or an archive into a skills folder. An archive is first unpacked
 * into a staging folder, and from there both kinds take the same way: find the folders with a
 * SKILL.md, settle the name of each, and copy it under that name. Each copy is made in a hidden
 * draft folder and renamed at the end, so a skill is never seen half written. A bad or taken name
 * only skips that skill, while an error ends the whole import.
 */
import { existsSync } from 'node:fs';
import {
  copyFile,
  lstat,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  rename,
  rm,
  stat,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join, parse } from 'node:path';

import { isValidSkillName, SKILL_FILE } from '#shared/skills/skill-file';
import type { SkillImport } from '#shared/skills/skill-summary';

import { MAX_SKILL_FILE_BYTES, parseSkillFile } from './read-skill';
import { MAX_IMPORT_BYTES, MAX_IMPORT_FILES, tooManyFiles, unpackSkills } from './skill-archive';
import { SkillError } from './skill-error';

/**
 * Copies the skills of a folder or an archive into another folder, and never over one that is there.
 * `taken` are the names of those.
 */
export async function importSkills(
  source: string,
  root: string,
  taken: ReadonlySet<string>,
): Promise<SkillImport> {
  // The drafts of `copySkill` are made in this folder, and `mkdtemp` does not create parents.
  await mkdir(root, { recursive: true });
  const staging = await mkdtemp(join(tmpdir(), 'orvane-skill-import-'));
  try {
    const found = await stat(source);
    if (found.isFile()) {
      // This limits the packed size. What comes out of the archive is counted by `unpackSkills`.
      if (found.size > MAX_IMPORT_BYTES) {
        throw new SkillError('This archive is too large to import.');
      }
      await unpackSkills(source, staging);
    }
    const folders = await findSkillFolders(found.isFile() ? staging : source);
    if (folders.length === 0) throw new SkillError('No SKILL.md was found in what you chose.');
    const imported: string[] = [];
    const skipped: { name: string; reason: string }[] = [];
    for (const folder of folders) {
      // The staging folder has a random name, so a skill at the top of an archive goes by the
      // archive: "pack.zip" gives "pack".
      const folderName = folder === staging ? parse(source).name : basename(folder);
      const name = await nameOf(folder, folderName);
      // A skip lets the rest go on. An error thrown by the copy ends the loop instead, and the
      // skills copied before it stay.
      if (name === null) {
        skipped.push({ name: folderName, reason: 'its name is not valid' });
      } else if (
        existsSync(join(root, name)) ||
        taken.has(name) ||
        !(await copySkill(folder, join(root, name)))
      ) {
        skipped.push({ name, reason: 'a skill with this name already exists' });
      } else {
        imported.push(name);
      }
    }
    return { imported, skipped };
  } finally {
    await rm(staging, { recursive: true, force: true });
  }
}

/** The folder itself, or those in it; or else what is in the only folder that it has. */
async function findSkillFolders(root: string): Promise<string[]> {
  // A skill is not searched for further ones: a SKILL.md deeper inside it is copied as one of its
  // files.
  if (await isSkill(root)) return [root];
  const entries = await readdir(root, { withFileTypes: true });
  const folders = entries
    .filter((entry) => entry.isDirectory() && !/^(?:\.|__MACOSX$)/.test(entry.name))
    .map(({ name }) => join(root, name))
    .sort();
  const skills: string[] = [];
  for (const folder of folders) if (await isSkill(folder)) skills.push(folder);
  const [only, ...others] = folders;
  // Archives often wrap everything in one folder. With "all/x" and "all/y", the top has only
  // "all", so the search goes on there and finds both. Several folders without a skill end it with
  // an empty list.
  return skills.length === 0 && only && others.length === 0 ? findSkillFolders(only) : skills;
}

/**
 * `lstat` does not follow links, so a SKILL.md that is a link makes no skill. A file that cannot
 * be looked up counts as missing.
 */
const isSkill = (folder: string): Promise<boolean> =>
  lstat(join(folder, SKILL_FILE)).then(
    (found) => found.isFile(),
    () => false,
  );

/**
 * The name in the SKILL.md may differ from the folder and decides where the copy goes. Null when
 * it cannot serve as a name.
 */
async function nameOf(folder: string, folderName: string): Promise<string | null> {
  const file = join(folder, SKILL_FILE);
  // One that is too large to read is known by its folder, here as everywhere.
  const isReadable = (await stat(file)).size <= MAX_SKILL_FILE_BYTES;
  const name = isReadable
    ? parseSkillFile(await readFile(file, 'utf8'), folderName).manifest.name
    : folderName;
  return isValidSkillName(name) ? name : null;
}

/** The skill appears when it is whole. False when another took its place meanwhile. */
async function copySkill(from: string, to: string): Promise<boolean> {
  // The limits are checked on this walk, before anything is written.
  const files = await filesIn(from);
  // Beside its target, so that the rename stays within one file system. The leading dot keeps
  // `readSkills` from listing it meanwhile.
  const draft = await mkdtemp(join(dirname(to), '.import-'));
  try {
    for (const path of files) {
      await mkdir(dirname(join(draft, path)), { recursive: true });
      await copyFile(join(from, path), join(draft, path));
    }
    if (existsSync(to)) return false;
    await rename(draft, to);
    return true;
  } finally {
    // After a rename nothing is left under this path, which `force` accepts. In the other cases
    // the partial copy goes.
    await rm(draft, { recursive: true, force: true });
  }
}

/** The paths of all files, without links: what they lead to belongs to somebody else. */
async function filesIn(folder: string): Promise<string[]> {
  const files: string[] = [];
  let size = 0;
  // Folders still to be read, relative to the start; the empty text is the start itself.
  const waiting = [''];
  for (let below = waiting.pop(); below !== undefined; below = waiting.pop()) {
    for (const entry of await readdir(join(folder, below), { withFileTypes: true })) {
      const path = join(below, entry.name);
      if (entry.isDirectory()) waiting.push(path);
      // A link is neither a file nor a folder to `readdir`, so it drops out here. Empty folders
      // leave no trace either, as only paths of files are returned.
      if (!entry.isFile()) continue;
      files.push(path);
      size += (await lstat(join(folder, path))).size;
      // Checked for each file, so the walk stops early: 10,000 files pass, the next one ends it.
      if (files.length > MAX_IMPORT_FILES) throw tooManyFiles();
      if (size > MAX_IMPORT_BYTES) {
        throw new SkillError('This folder holds more than 50 MB and was not imported.');
      }
    }
  }
  return files;
}
