import { type SkillSummary, isUsable } from '#shared/skills/skill-summary';

const MOST = 8;

/** What stands behind the slash of a text that may become the call of a skill; null for any other. */
export const slashQuery = (draft: string): string | null =>
  /^\/([\w-]*)$/.exec(draft)?.[1]?.toLowerCase() ?? null;

/** The skills that the user can call and may mean, the best match first. */
export function rankSkills(skills: readonly SkillSummary[], query: string): SkillSummary[] {
  const rankOf = ({ name, description }: SkillSummary) => {
    if (!query) return 1;
    if (name.startsWith(query)) return 0;
    if (name.includes(query)) return 1;
    return description.toLowerCase().includes(query) ? 2 : 3;
  };
  return skills
    .filter((skill) => skill.userInvocable && isUsable(skill))
    .map((skill) => ({ skill, rank: rankOf(skill) }))
    .filter(({ rank }) => rank < 3)
    .toSorted(
      (one, other) => one.rank - other.rank || one.skill.name.localeCompare(other.skill.name),
    )
    .slice(0, MOST)
    .map(({ skill }) => skill);
}
