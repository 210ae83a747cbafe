/*
 * Works out which folders hold skills. `folderOfScope` picks the one folder that a new skill goes
 * to and throws when there is none, while `sourceFolders` lists those to read and leaves out what
 * it cannot resolve. The setting for Claude folders is asked for at each call.
 */
import { homedir } from 'node:os';
import { join } from 'node:path';

import type { SkillScope, SkillSource } from '#shared/skills/skill-summary';

import { getAppPaths } from '../core/paths';
import { settingsRepo } from '../database/repos/settings-repo';
import { resolveWithin } from '../security/path-guard';
import { SkillError } from './skill-error';

const INCLUDE_CLAUDE = 'skills.includeClaude';

/** The skills that are there for all projects. */
export const globalSkillsDir = (): string => join(getAppPaths().root, 'skills');

/** Fails when a link in the project leads out of it. */
export const projectSkillsDir = (workspaceRoot: string): string =>
  resolveWithin(workspaceRoot, '.orvane/skills');

/**
 * Anything but the text `true` counts as off.
 */
export const includeClaudeSkills = (): boolean => settingsRepo.get(INCLUDE_CLAUDE) === 'true';

export const storeIncludeClaude = (include: boolean): void =>
  settingsRepo.set(INCLUDE_CLAUDE, String(include));

/** The folder for new skills. */
export function folderOfScope(scope: SkillScope, workspaceRoot: string | null): string {
  if (scope === 'global') return globalSkillsDir();
  if (!workspaceRoot) throw new SkillError('Choose a project for a project skill.');
  return projectSkillsDir(workspaceRoot);
}

/** All folders that count in a workspace, the first source first. */
export function sourceFolders(
  workspaceRoot: string | null,
): readonly { readonly source: SkillSource; readonly folder: string }[] {
  // Gives an array to spread, so a missing workspace or a path that fails to resolve adds nothing
  // and the other sources still count.
  const inWorkspace = (source: SkillSource, path: string) => {
    try {
      return workspaceRoot ? [{ source, folder: resolveWithin(workspaceRoot, path) }] : [];
    } catch {
      return [];
    }
  };
  // With a workspace and the setting on, the order is project, global, claude-project,
  // claude-user; with neither, global stands alone.
  return [
    ...inWorkspace('project', '.orvane/skills'),
    { source: 'global', folder: globalSkillsDir() },
    ...(includeClaudeSkills()
      ? [
          ...inWorkspace('claude-project', '.claude/skills'),
          { source: 'claude-user' as const, folder: join(homedir(), '.claude/skills') },
        ]
      : []),
  ];
}
