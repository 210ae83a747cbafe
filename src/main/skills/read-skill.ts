import { lstatSync, readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';

import { JSON_SCHEMA, load } from 'js-yaml';

import { isValidSkillName, SKILL_FILE, splitFrontMatter } from '#shared/skills/skill-file';
import { textOf } from '#shared/workflow/drafting/loose-values';
import { type JsonRecord, recordOf } from '#shared/workflow/json-value';

import type { ActiveSkill } from './skill-registry';

export interface FoundSkill extends ActiveSkill {
  readonly folder: string;
  /** It has a valid name and says when to use it. */
  readonly isSound: boolean;
}

export const MAX_SKILL_FILE_BYTES = 256 * 1024;
const MAX_DESCRIPTION = 1024;
const MAX_BUNDLED_FILES = 200;
const NEVER_BUNDLED = ['node_modules', '__pycache__', 'venv'];

/** The skills in a folder. A link is none: it could show what lies elsewhere. */
export function readSkills(root: string): FoundSkill[] {
  return entriesOf(root)
    .filter((entry) => entry.isDirectory() && !entry.name.startsWith('.'))
    .flatMap(({ name }) => readSkill(join(root, name)) ?? []);
}

function readSkill(folder: string): FoundSkill | null {
  const text = readManifest(join(folder, SKILL_FILE));
  if (text === null) return null;
  const { frontMatter, body } = splitFrontMatter(text);
  const manifest = frontMatter === null ? {} : parse(frontMatter);
  const name = textOf(manifest['name']).trim();
  const description = textOf(manifest['description']).trim().slice(0, MAX_DESCRIPTION);
  return {
    folder,
    name: name || basename(folder),
    description,
    model: textOf(manifest['model']).trim() || null,
    userInvocable: manifest['user-invocable'] !== false,
    modelInvocable: manifest['disable-model-invocation'] !== true,
    files: bundledFiles(folder),
    body,
    isSound: isValidSkillName(name) && description !== '',
  };
}

function readManifest(path: string): string | null {
  try {
    const found = lstatSync(path);
    return found.isFile() && found.size <= MAX_SKILL_FILE_BYTES ? readFileSync(path, 'utf8') : null;
  } catch {
    return null;
  }
}

function parse(frontMatter: string): JsonRecord {
  try {
    return recordOf(load(frontMatter, { schema: JSON_SCHEMA }));
  } catch {
    return {};
  }
}

function bundledFiles(folder: string, below = ''): string[] {
  const files: string[] = [];
  for (const entry of entriesOf(join(folder, below))) {
    const path = below + entry.name;
    if (entry.name.startsWith('.') || NEVER_BUNDLED.includes(entry.name)) continue;
    if (entry.isDirectory()) files.push(...bundledFiles(folder, `${path}/`));
    else if (entry.isFile() && path !== SKILL_FILE) files.push(path);
    if (files.length >= MAX_BUNDLED_FILES) return files.slice(0, MAX_BUNDLED_FILES);
  }
  return files;
}

function entriesOf(folder: string) {
  try {
    return readdirSync(folder, { withFileTypes: true }).sort((one, other) =>
      one.name.localeCompare(other.name),
    );
  } catch {
    return [];
  }
}
