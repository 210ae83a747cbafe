import { isUtf8 } from 'node:buffer';
import { existsSync, statSync } from 'node:fs';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';

import { replaceFile } from '#node/files/replace-file';
import { IPC_EVENTS } from '#shared/channels';
import { isValidSkillName, SKILL_FILE, skillTemplate } from '#shared/skills/skill-file';
import {
  type SkillDetail,
  type SkillImport,
  type SkillScope,
  type SkillSummary,
  isUsable,
} from '#shared/skills/skill-summary';

import { recordAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { resolveWithin } from '../security/path-guard';
import { importSkills } from './import-skills';
import { type FoundSkill, MAX_SKILL_FILE_BYTES, parseSkillFile, readSkills } from './read-skill';
import { disabledSkills, scanSkills, storeEnabled } from './scan-skills';
import { packSkill } from './skill-archive';
import { SkillError } from './skill-error';
import { folderOfScope, projectSkillsDir, storeIncludeClaude } from './skill-folders';

export interface NewSkill {
  readonly name: string;
  readonly description: string;
  readonly body?: string;
}

type Workspace = string | null;

/**
 * Finds and changes skills. A workspace adds those of its own to those that are there for all. Every
 * call looks at the folders again: people edit skills with other programs too.
 */
export const skillRegistry = {
  /** All of them, also those that are switched off, hidden or broken. */
  list: (workspaceRoot: Workspace = null): SkillSummary[] =>
    scanSkills(workspaceRoot).map(({ content: _content, body: _body, ...summary }) => summary),

  /** Those that agents and people can use: one for each name. */
  active(workspaceRoot: Workspace = null): SkillDetail[] {
    const usable = scanSkills(workspaceRoot).filter(isUsable);
    return usable.filter(({ name }, at) => usable.findIndex((each) => each.name === name) === at);
  },

  detail(id: string, workspaceRoot: Workspace = null): SkillDetail {
    const skill = scanSkills(workspaceRoot).find((each) => each.id === id);
    if (!skill) throw new SkillError('This skill no longer exists.');
    return skill;
  },

  async create({
    scope,
    workspaceRoot = null,
    name,
    description,
    body,
  }: NewSkill & {
    readonly scope: SkillScope;
    readonly workspaceRoot?: Workspace;
  }): Promise<SkillDetail> {
    if (!isValidSkillName(name)) {
      throw new SkillError(
        'Use lowercase letters, numbers and hyphens for the name, e.g. "code-review".',
      );
    }
    const root = folderOfScope(scope, workspaceRoot);
    const folder = join(root, name);
    if (existsSync(folder)) throw nameTaken(name);
    refuseTakenName(root, scope, name);
    const text = skillTemplate(name, description, body);
    refuseTooLarge(text);
    await mkdir(folder, { recursive: true });
    await replaceFile(join(folder, SKILL_FILE), text);
    recordAudit({ action: 'Skill Created', newValue: { name, scope } });
    announceChange();
    return skillRegistry.detail(`${scope}:${name}`, workspaceRoot);
  },

  /** Replaces the whole SKILL.md, also by one with faults. Its name may change with it. */
  async save(id: string, content: string, workspaceRoot: Workspace = null): Promise<SkillDetail> {
    const skill = editable(id, workspaceRoot);
    refuseTooLarge(content);
    const { name } = parseSkillFile(content, basename(skill.dir)).manifest;
    if (name !== skill.name) refuseTakenName(dirname(skill.dir), skill.source, name);
    await replaceFile(join(skill.dir, SKILL_FILE), content);
    const newId = `${skill.source}:${name}`;
    if (newId !== id && !skill.enabled) {
      storeEnabled(id, true);
      storeEnabled(newId, false);
    }
    announceChange();
    return skillRegistry.detail(newId, workspaceRoot);
  },

  setEnabled(id: string, enabled: boolean): void {
    storeEnabled(id, enabled);
    announceChange();
  },

  /** Whether skills in the folders of another program count too. */
  setIncludeClaude(include: boolean): void {
    storeIncludeClaude(include);
    announceChange();
  },

  /** `trash` moves a folder to where the user can get it back. */
  async remove(
    id: string,
    workspaceRoot: Workspace,
    trash: (folder: string) => Promise<void>,
  ): Promise<void> {
    await trash(editable(id, workspaceRoot).dir);
    if (disabledSkills().has(id)) storeEnabled(id, true);
    recordAudit({ action: 'Skill Deleted', oldValue: { id } });
    announceChange();
  },

  async readFile(id: string, path: string, workspaceRoot: Workspace = null): Promise<string> {
    const file = fileWithin(skillRegistry.detail(id, workspaceRoot).dir, path);
    const found = statSync(file, { throwIfNoEntry: false });
    if (!found?.isFile()) throw new SkillError('File not found in this skill.');
    if (found.size > MAX_SKILL_FILE_BYTES) {
      throw new SkillError('This file is too large to open here.');
    }
    const bytes = await readFile(file);
    // Saved again as text, a picture would be lost.
    if (!isUtf8(bytes) || bytes.includes(0)) {
      throw new SkillError('This file is not plain text, so it cannot be opened here.');
    }
    return bytes.toString();
  },

  async writeFile(
    id: string,
    path: string,
    content: string,
    workspaceRoot: Workspace = null,
    isNew = false,
  ): Promise<SkillDetail> {
    const { dir } = editable(id, workspaceRoot);
    const file = fileWithin(dir, path);
    if (isNew && existsSync(file)) {
      throw new SkillError('The skill has a file or folder of this name already.');
    }
    if (isManifest(dir, file)) return skillRegistry.save(id, content, workspaceRoot);
    await mkdir(dirname(file), { recursive: true });
    await replaceFile(file, content);
    announceChange();
    return skillRegistry.detail(id, workspaceRoot);
  },

  async deleteFile(
    id: string,
    path: string,
    workspaceRoot: Workspace = null,
  ): Promise<SkillDetail> {
    const { dir } = editable(id, workspaceRoot);
    const file = fileWithin(dir, path);
    if (isManifest(dir, file)) {
      throw new SkillError('SKILL.md is the skill itself; delete the skill instead.');
    }
    if (statSync(file, { throwIfNoEntry: false })?.isDirectory()) {
      throw new SkillError('This is a folder. Delete the files in it one by one.');
    }
    await rm(file, { force: true });
    announceChange();
    return skillRegistry.detail(id, workspaceRoot);
  },

  /** Takes the skills in a folder or an archive. Those whose names are taken stay out. */
  async importFrom(
    source: string,
    scope: SkillScope,
    workspaceRoot: Workspace = null,
  ): Promise<SkillImport> {
    const root = folderOfScope(scope, workspaceRoot);
    try {
      const result = await importSkills(source, root, namesIn(root, scope));
      const { imported, skipped } = result;
      recordAudit({
        action: 'Skills Imported',
        newValue: { scope, imported, skipped: skipped.length },
      });
      return result;
    } finally {
      // One that fails part way keeps the skills that came before.
      announceChange();
    }
  },

  /** A ZIP archive with the skill's folder. */
  exportZip: (id: string, workspaceRoot: Workspace = null): Promise<Uint8Array> =>
    packSkill(skillRegistry.detail(id, workspaceRoot)),

  /** The skills that belong to a project alone, with those that are not finished yet. */
  ofProject: (workspaceRoot: string): readonly FoundSkill[] =>
    readSkills(projectSkillsDir(workspaceRoot), 'project'),

  /** Writes a skill into a project's folder, in the place of the one that has its name. */
  async writeToProject(workspaceRoot: string, skill: NewSkill): Promise<void> {
    const { name, description, body } = skill;
    if (namesIn(projectSkillsDir(workspaceRoot), 'project').has(name)) {
      const text = skillTemplate(name, description, body);
      await skillRegistry.save(`project:${name}`, text, workspaceRoot);
    } else {
      await skillRegistry.create({ ...skill, scope: 'project', workspaceRoot });
    }
  },
};

export function announceChange(): void {
  eventBus.publish(IPC_EVENTS.skillsChanged, { at: Date.now() });
}

const nameTaken = (name: string) => new SkillError(`A skill named "${name}" already exists here.`);

const namesIn = (root: string, source: FoundSkill['source']): ReadonlySet<string> =>
  new Set(readSkills(root, source).map(({ name }) => name));

/** Commands find a skill by its name, so two in one place would be mistaken for each other. */
function refuseTakenName(root: string, source: FoundSkill['source'], name: string): void {
  if (namesIn(root, source).has(name)) throw nameTaken(name);
}

function refuseTooLarge(text: string): void {
  if (Buffer.byteLength(text) > MAX_SKILL_FILE_BYTES) {
    throw new SkillError('SKILL.md is too large. Move detail into bundled reference files.');
  }
}

function editable(id: string, workspaceRoot: Workspace): SkillDetail {
  const skill = skillRegistry.detail(id, workspaceRoot);
  if (skill.source !== 'project' && skill.source !== 'global') {
    throw new SkillError(
      'Claude skills are read from Claude’s own folders and are not edited here. Use “Copy to Orvane” to make an editable copy.',
    );
  }
  return skill;
}

/** A file of a skill. Neither ".." nor a link leads out of its folder. */
export function fileWithin(dir: string, path: string): string {
  try {
    const file = resolveWithin(dir, path);
    if (file !== resolve(dir)) return file;
  } catch {
    // Told below.
  }
  throw new SkillError('That path is outside the skill folder.');
}

/** Some systems know a file by several spellings of its name, and a link is another. */
function isManifest(dir: string, file: string): boolean {
  const manifest = join(dir, SKILL_FILE);
  const ino = statSync(file, { throwIfNoEntry: false })?.ino;
  return file === manifest || (ino !== undefined && ino === statSync(manifest).ino);
}
