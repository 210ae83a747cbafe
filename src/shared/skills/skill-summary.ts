import type { SkillIssue } from './skill-manifest';

/** Where skills come from. Of those with one name, the first counts. */
export const SKILL_SOURCE_PRECEDENCE = [
  'project',
  'global',
  'claude-project',
  'claude-user',
] as const;
export type SkillSource = (typeof SKILL_SOURCE_PRECEDENCE)[number];

/** Where new skills can go: to one project, or to all. */
export type SkillScope = 'project' | 'global';

export interface SkillSummary {
  /** Its source, a colon and its name. */
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly source: SkillSource;
  /** Its folder. */
  readonly dir: string;
  readonly enabled: boolean;
  /** Another skill of its name counts instead. */
  readonly shadowed: boolean;
  readonly userInvocable: boolean;
  readonly modelInvocable: boolean;
  readonly argumentHint: string | null;
  readonly model: string | null;
  readonly allowedTools: readonly string[];
  readonly issues: readonly SkillIssue[];
  /** What comes with it, as paths relative to its folder. */
  readonly files: readonly string[];
  /** When its SKILL.md last changed; null when that could not be read. */
  readonly updatedAt: string | null;
}

export interface SkillDetail extends SkillSummary {
  /** The whole SKILL.md. */
  readonly content: string;
  /** Its instructions. */
  readonly body: string;
}

/** What keeps a skill from being used. */
export const errorsOf = ({ issues }: SkillSummary): readonly SkillIssue[] =>
  issues.filter(({ severity }) => severity === 'error');

/** Whether agents and people can use it. */
export const isUsable = (skill: SkillSummary): boolean =>
  skill.enabled && !skill.shadowed && errorsOf(skill).length === 0;

export interface SkillImport {
  /** The names of the new skills. */
  readonly imported: readonly string[];
  readonly skipped: readonly { readonly name: string; readonly reason: string }[];
}
