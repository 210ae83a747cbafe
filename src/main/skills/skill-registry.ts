import { existsSync, lstatSync, readFileSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';

import { replaceFile } from '#node/files/replace-file';
import { IPC_EVENTS } from '#shared/channels';
import { isValidSkillName, SKILL_FILE, skillTemplate } from '#shared/skills/skill-file';

import { recordAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { getAppPaths } from '../core/paths';
import { type FoundSkill, MAX_SKILL_FILE_BYTES, readSkills } from './read-skill';

const MAX_BUNDLED_READ_BYTES = 200_000;

/** A skill that works: valid, switched on, and not hidden by another of its name. */
export interface ActiveSkill {
  readonly name: string;
  readonly description: string;
  /** The model that it was written for. */
  readonly model: string | null;
  readonly userInvocable: boolean;
  readonly modelInvocable: boolean;
  /** What comes with it, as paths relative to its folder. */
  readonly files: readonly string[];
  /** Its instructions. */
  readonly body: string;
}

export interface NewSkill {
  readonly name: string;
  readonly description: string;
  readonly body: string;
}

/** Every call looks at the folders again: people edit skills with other programs too. */
export const skillRegistry = {
  /** The skills that count in a workspace. Its own hide those that are there for all. */
  active: (workspaceRoot: string): readonly ActiveSkill[] => findActive(workspaceRoot),

  /** The text of a file that comes with a skill. */
  readFile(workspaceRoot: string, name: string, path: string): string {
    const skill = findActive(workspaceRoot).find((each) => each.name === name);
    // Links are not among its files, nor is what a dot hides.
    if (!skill?.files.includes(path)) throw new Error(`File not found in skill "${name}": ${path}`);
    const file = join(skill.folder, path);
    const { size } = lstatSync(file);
    if (size > MAX_BUNDLED_READ_BYTES) {
      throw new Error(`${path} is too large to read (${Math.round(size / 1024)} KB).`);
    }
    return readFileSync(file, 'utf8');
  },

  /** The skills that belong to a project alone, with those that are not finished yet. */
  ofProject: (workspaceRoot: string): readonly ActiveSkill[] =>
    readSkills(projectSkillsDir(workspaceRoot)),

  /** Writes a skill into a project's folder, in the place of the one that has its name. */
  async writeToProject(workspaceRoot: string, { name, description, body }: NewSkill) {
    if (!isValidSkillName(name)) {
      throw new Error(
        'Use lowercase letters, numbers and hyphens for the name, e.g. "code-review".',
      );
    }
    const text = skillTemplate(name, description, body);
    if (Buffer.byteLength(text) > MAX_SKILL_FILE_BYTES) {
      throw new Error('SKILL.md is too large. Move detail into bundled reference files.');
    }
    const root = projectSkillsDir(workspaceRoot);
    const known = readSkills(root).find((skill) => skill.name === name);
    const folder = known?.folder ?? join(root, name);
    if (!known && existsSync(folder)) {
      throw new Error(`A skill named "${name}" already exists here.`);
    }
    await mkdir(folder, { recursive: true });
    await replaceFile(join(folder, SKILL_FILE), text);
    if (!known) recordAudit({ action: 'Skill Created', newValue: { name, scope: 'project' } });
    eventBus.publish(IPC_EVENTS.skillsChanged, { at: Date.now() });
  },
};

function findActive(workspaceRoot: string): FoundSkill[] {
  const skills = new Map<string, FoundSkill>();
  for (const root of [projectSkillsDir(workspaceRoot), globalSkillsDir()]) {
    for (const skill of readSkills(root)) {
      if (skill.isSound && !skills.has(skill.name)) skills.set(skill.name, skill);
    }
  }
  return [...skills.values()].sort((one, other) => one.name.localeCompare(other.name));
}

const projectSkillsDir = (workspaceRoot: string): string =>
  join(workspaceRoot, '.orvane', 'skills');

const globalSkillsDir = (): string => join(getAppPaths().root, 'skills');
