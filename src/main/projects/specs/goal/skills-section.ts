/*
 * Builds the skills part of a goal within a fixed number of characters. A catalog of names comes
 * first and leaves part of the budget free; excerpts of the listed skills then fill what remains,
 * in the same order.
 */
import type { SkillDocument } from '../../texts/completion-contract';
import { boundedBlock } from './bounded-block';

const INTRODUCTION = `# Project skills (reusable expertise - apply every relevant one)
Each skill is authoritative. The catalog and excerpts are bounded; inspect \`skills/\` and read the relevant source files whenever the catalog or an excerpt is truncated.
`;
const MAX_NAME = 100;
const MAX_EXCERPT = 800;
/** An excerpt that is shorter says nothing. */
const MIN_EXCERPT = 120;

/** Names the skills of a project, and quotes as many of them as fit into `budget` characters. */
export function buildSkillsPrompt(skills: readonly SkillDocument[], budget: number): string {
  if (skills.length === 0) return '';
  if (budget <= INTRODUCTION.length) return INTRODUCTION.slice(0, budget);
  const named = skills.map(({ fileName, title, content }) => ({
    fileName: fileName.slice(0, MAX_NAME),
    title: title.slice(0, MAX_NAME),
    content,
  }));
  // Reserves 35 percent for excerpts, at most 4000 characters. A budget of 12,000 ends the catalog
  // at 8000, one of 2000 at 1300.
  const catalogEnd = budget - Math.min(4000, Math.floor(budget * 0.35));
  let text = `${INTRODUCTION}## Skill catalog\n`;
  let listed = 0;
  for (const { fileName, title } of named) {
    const line = `- ${fileName}: ${title}\n`;
    // Counts the omission line too, so that it still fits when the loop stops here.
    if (text.length + line.length + omission(named.length - listed).length > catalogEnd) break;
    text += line;
    listed++;
  }
  if (listed < named.length) text += omission(named.length - listed);
  text += '\n## Bounded excerpts\n';
  for (const { fileName, title, content } of named.slice(0, listed)) {
    const header = `### ${title} (${fileName})\n`;
    // The 2 stands for the line breaks after the excerpt.
    const room = budget - text.length - header.length - 2;
    if (room < MIN_EXCERPT) break;
    text += `${header}${boundedBlock(content, Math.min(MAX_EXCERPT, room))}\n\n`;
  }
  // The notice of `boundedBlock` comes on top of its limit, so the text can exceed the budget
  // until this cut.
  return text.slice(0, budget);
}

const omission = (count: number): string =>
  `- … ${count} additional skill(s); list the \`skills/\` directory before implementation.\n`;
