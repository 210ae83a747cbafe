/*
 * Gathers the skills of all source folders and marks which are switched off and which are hidden
 * by another of the same name. The switched-off ids are kept in the settings as a JSON list, read
 * anew on each scan.
 */
import { type SkillDetail, isUsable } from '#shared/skills/skill-summary';
import { parseJson } from '#shared/workflow/json-value';

import { settingsRepo } from '../database/repos/settings-repo';
import { readSkills } from './read-skill';
import { sourceFolders } from './skill-folders';

const DISABLED = 'skills.disabled';

/** Every skill that is seen from a workspace, by name. Those that cannot be used are among them. */
export function scanSkills(workspaceRoot: string | null): SkillDetail[] {
  const disabled = disabledSkills();
  const found = sourceFolders(workspaceRoot)
    .flatMap(({ source, folder }) => readSkills(folder, source))
    .map((skill) => ({ ...skill, enabled: !disabled.has(skill.id), shadowed: false }));
  // The first usable skill of a name wins, so the order of the source folders is the order of
  // precedence.
  const winners = new Map<string, string>();
  for (const skill of found) {
    if (isUsable(skill) && !winners.has(skill.name)) winners.set(skill.name, skill.id);
  }
  // With "project:review" switched off, "global:review" wins and the former is shadowed. Where no
  // skill of a name is usable, none has a winner and none is shadowed.
  return found
    .map((skill) => ({ ...skill, shadowed: (winners.get(skill.name) ?? skill.id) !== skill.id }))
    .sort((one, other) => one.name.localeCompare(other.name, undefined, { numeric: true }));
}

/** The ids of the skills that are switched off. */
export function disabledSkills(): Set<string> {
  // A missing setting, or one that holds no list, means that nothing is switched off.
  const ids = parseJson(settingsRepo.get(DISABLED) ?? '');
  return new Set(Array.isArray(ids) ? ids.map(String) : []);
}

/**
 * Only the off state is stored, so a skill that was never touched is on.
 */
export function storeEnabled(id: string, enabled: boolean): void {
  const disabled = disabledSkills();
  if (enabled) disabled.delete(id);
  else disabled.add(id);
  settingsRepo.set(DISABLED, JSON.stringify([...disabled].sort()));
}
