import type { SkillSummary } from '#shared/skills/skill-summary';

/** Skills in the folders of another program are only read. */
export const isEditable = ({ source }: SkillSummary): boolean =>
  source === 'global' || source === 'project';
