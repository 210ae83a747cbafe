import { lstatSync, readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';

import { JSON_SCHEMA, load } from 'js-yaml';

import { messageOf } from '#shared/errors';
import { SKILL_FILE, splitFrontMatter } from '#shared/skills/skill-file';
import { readSkillManifest, type SkillIssue } from '#shared/skills/skill-manifest';
import type { SkillDetail, SkillSource } from '#shared/skills/skill-summary';

/** A skill as its folder has it, whatever else is known of it. */
export type FoundSkill = Omit<SkillDetail, 'enabled' | 'shadowed'>;

export const MAX_SKILL_FILE_BYTES = 256 * 1024;
const MAX_LISTED_FILES = 200;
const NEVER_BUNDLED = ['node_modules', '__pycache__', 'venv'];

/** The skills in a folder. A link is none: it could show what lies elsewhere. */
export function readSkills(root: string, source: SkillSource): FoundSkill[] {
  return entriesOf(root)
    .filter((entry) => entry.isDirectory() && !entry.name.startsWith('.'))
    .flatMap(({ name }) => readSkill(join(root, name), source) ?? []);
}

/** Null for a folder without a SKILL.md. */
export function readSkill(dir: string, source: SkillSource): FoundSkill | null {
  const file = join(dir, SKILL_FILE);
  try {
    const found = lstatSync(file);
    if (!found.isFile()) return null;
    if (found.size > MAX_SKILL_FILE_BYTES) return tooLarge(dir, source);
    const content = readFileSync(file, 'utf8');
    const { manifest, body, issues } = parseSkillFile(content, basename(dir));
    const { name, description, allowedTools, model, userInvocable, argumentHint } = manifest;
    return {
      id: `${source}:${name}`,
      name,
      description,
      source,
      dir,
      userInvocable,
      modelInvocable: !manifest.disableModelInvocation,
      argumentHint,
      model,
      allowedTools,
      issues,
      files: bundledFiles(dir, MAX_LISTED_FILES),
      updatedAt: found.mtime.toISOString(),
      content,
      body,
    };
  } catch {
    return null;
  }
}

/** Reads the text of a SKILL.md. A text with faults is read as far as it goes. */
export function parseSkillFile(content: string, folderName: string) {
  const { frontMatter, body } = splitFrontMatter(content);
  const issues: SkillIssue[] = [];
  let data: unknown = null;
  if (frontMatter !== null) {
    try {
      data = frontMatter.trim() ? load(frontMatter, { schema: JSON_SCHEMA }) : {};
    } catch (error) {
      const [reason = ''] = messageOf(error).split('\n');
      issues.push({
        severity: 'error',
        message: `The front matter is not valid YAML: ${reason}`,
      });
    }
    // What is no map, or holds comments alone, still is a front matter.
    data ??= {};
  }
  const read = readSkillManifest(data, folderName);
  issues.push(...read.issues);
  if (!body.trim()) {
    issues.push({
      severity: 'warning',
      message: 'The skill has no instructions after its front matter.',
    });
  }
  return { manifest: read.manifest, body, content, issues };
}

/** It is shown, so that the user learns why no agent knows it. */
function tooLarge(dir: string, source: SkillSource): FoundSkill {
  const name = basename(dir);
  return {
    id: `${source}:${name}`,
    name,
    description: '',
    source,
    dir,
    userInvocable: true,
    modelInvocable: true,
    argumentHint: null,
    model: null,
    allowedTools: [],
    issues: [
      {
        severity: 'error',
        message: 'SKILL.md is larger than 256 KB. Move detail into bundled reference files.',
      },
    ],
    files: [],
    updatedAt: null,
    content: '',
    body: '',
  };
}

/** The files of a skill beside its SKILL.md, up to that many. */
export function bundledFiles(folder: string, limit: number, below = ''): string[] {
  const files: string[] = [];
  for (const entry of entriesOf(join(folder, below))) {
    const path = below + entry.name;
    if (entry.name.startsWith('.') || NEVER_BUNDLED.includes(entry.name)) continue;
    if (entry.isDirectory()) files.push(...bundledFiles(folder, limit, `${path}/`));
    else if (entry.isFile() && path !== SKILL_FILE) files.push(path);
    if (files.length >= limit) return files.slice(0, limit);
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
