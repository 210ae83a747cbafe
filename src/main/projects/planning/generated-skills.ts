import { splitFrontMatter, toSkillName } from '#shared/skills/skill-file';
import { startOf } from '#shared/text/start-of';

import { skillRegistry } from '../../skills/skill-registry';
import type { GeneratedFile } from '../texts/generated-plan';

const MAX_DESCRIPTION = 300;
const ENOUGH_TO_SAY = 20;

/** Gives a project the skills that a model planned for it. Those of the same name are replaced. */
export async function writeGeneratedSkills(
  workspaceRoot: string,
  skills: readonly GeneratedFile[],
): Promise<void> {
  for (const { title, content } of skills) {
    const name = toSkillName(title);
    if (!name) continue;
    const { body } = splitFrontMatter(content);
    const description = describeGeneratedSkill(title, body);
    await skillRegistry.writeToProject(workspaceRoot, { name, description, body });
  }
}

/** The title, with the first sentence that says something. Agents choose a skill by this alone. */
export function describeGeneratedSkill(title: string, body: string): string {
  const line = body
    .split('\n')
    .map((each) =>
      each
        .replace(/^[#>*\-\s]+/, '')
        .replace(/^when to use:?/i, '')
        .replace(/^[*\s]+/, '')
        .trim(),
    )
    .find((each) => each.length > ENOUGH_TO_SAY && each !== title.trim());
  const sentence = line && /^.*?[.!?](?=\s|$)/.exec(line)?.[0];
  const about = [title.trim(), sentence ?? line].filter(Boolean).join(' — ');
  return startOf(about, MAX_DESCRIPTION);
}
