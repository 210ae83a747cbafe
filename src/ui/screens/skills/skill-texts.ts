import type { SkillIssue } from '#shared/skills/skill-manifest';
import type { SkillSummary } from '#shared/skills/skill-summary';

/** Skills in the folders of another program are only read. */
export const isEditable = ({ source }: SkillSummary): boolean =>
  source === 'global' || source === 'project';

/** What keeps a skill from being used. */
export const errorsOf = ({ issues }: SkillSummary): readonly SkillIssue[] =>
  issues.filter(({ severity }) => severity === 'error');
