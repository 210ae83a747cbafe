import { splitFrontMatter, toSkillName } from '#shared/skills/skill-file';
import { startOf } from '#shared/text/start-of';

import { skillRegistry } from '../../skills/skill-registry';
import type { GeneratedFile } from '../texts/generated-plan';

const MAX_DESCRIPTION = 300;
const ENOUGH_TO_SAY = 20;
const LONGEST_NUMBERED = 60;
const BEFORE_SENTENCE = ' — ';

/** Gives a project the skills that a model planned for it. Those of the same name are replaced. */
export async function writeGeneratedSkills(
  workspaceRoot: string,
  skills: readonly GeneratedFile[],
): Promise<void> {
  for (const { title, content } of skills) {
    const name = generatedSkillName(workspaceRoot, title);
    const { body } = splitFrontMatter(content);
    const description = describeGeneratedSkill(title, body);
    await skillRegistry.writeToProject(workspaceRoot, { name, description, body });
  }
}

const ONLY_LATIN = /^[\p{sc=Latin}\p{sc=Common}\p{sc=Inherited}]*$/u;

/**
 * The name of a planned skill in its project. Names hold Latin letters only, so titles in other scripts
 * lose their words: such a skill keeps the name that it has, or gets one with a number.
 */
export function generatedSkillName(workspaceRoot: string, title: string): string {
  const name = toSkillName(title);
  if (name && ONLY_LATIN.test(title)) return name;
  const known = skillRegistry.ofProject(workspaceRoot);
  const about = title.trim();
  const own = known.find(
    ({ description }) => description === about || description.startsWith(about + BEFORE_SENTENCE),
  );
  if (own) return own.name;
  const taken = new Set(known.map((skill) => skill.name));
  let free = name || 'skill-1';
  for (let number = 2; taken.has(free); number++) {
    free = toSkillName(`${name.slice(0, LONGEST_NUMBERED) || 'skill'} ${number}`);
  }
  return free;
}

/** The title, with the first sentence that says something. Agents choose a skill by this alone. */
export function describeGeneratedSkill(title: string, body: string): string {
  const line = body
    .split('\n')
    .map((each) =>
      each
        .replaceAll('**', '')
        .replace(/^[#>*\-\s]+/, '')
        .replace(/^when to use:?/i, '')
        .trim(),
    )
    .find((each) => each.length > ENOUGH_TO_SAY && each !== title.trim());
  const sentence = line && /^.*?[.!?](?=\s|$)/.exec(line)?.[0];
  const about = [title.trim(), sentence ?? line].filter(Boolean).join(BEFORE_SENTENCE);
  return startOf(about, MAX_DESCRIPTION);
}
