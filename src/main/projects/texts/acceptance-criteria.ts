import { splitFrontMatter } from '#shared/skills/skill-file';

import { itemText, specLines } from './spec-lines';
import { specSentences } from './spec-sentences';

const ACCEPTANCE = /acceptance|definition of done|testing requirements/i;
const REQUIREMENTS = /\brequirements?\b/i;

/** An item of a list of things to do, and what it says. */
const CHECK_BOX = /^\[[ x]\]\s+(.+)/i;

const MAX_ITEMS = 100;
const MAX_CRITERION_LENGTH = 2000;
const MAX_DERIVED = 12;

export const isAcceptanceHeading = (title: string): boolean => ACCEPTANCE.test(title);
export const isRequirementsHeading = (title: string): boolean => REQUIREMENTS.test(title);

/** How anybody can tell that a spec is done. */
export function extractAcceptanceCriteria(content: string): string[] {
  const listed = itemsUnder(content, isAcceptanceHeading);
  const criteria = listed.length > 0 ? listed : proseUnder(content, isAcceptanceHeading);
  return criteria.map((criterion) => criterion.slice(0, MAX_CRITERION_LENGTH));
}

export const hasAcceptanceCriteria = (content: string): boolean =>
  extractAcceptanceCriteria(content).length > 0;

export const extractRequirements = (content: string): string[] =>
  itemsUnder(content, (title) => isRequirementsHeading(title) && !isAcceptanceHeading(title));

/** The items of all lists whose nearest heading is wanted. */
function itemsUnder(content: string, isWanted: (title: string) => boolean): string[] {
  const items: string[] = [];
  let isInside = false;
  for (const { text, heading, code } of specLines(content)) {
    if (heading) isInside = isWanted(heading.title);
    const item = isInside && !heading && code === undefined ? itemText(text) : undefined;
    if (item) items.push(item);
    if (items.length === MAX_ITEMS) break;
  }
  return items;
}

/** The sentences under such headings that stand in no list. */
const proseUnder = (content: string, isWanted: (title: string) => boolean): string[] =>
  specSentences(content)
    .filter(({ heading, isListed, text }) => isWanted(heading) && !isListed && isStatement(text))
    .map(({ text }) => text.replace(/\s*\n[\s>]*/g, ' ').replace(/^>\s*/, ''))
    .slice(0, MAX_ITEMS);

/** No introduction of something else, no empty item, no line of a table and no comment. */
const isStatement = (text: string): boolean =>
  /\p{L}/u.test(text) && !/:$|^(?:[-*+]\s|\||<!--)/.test(text);

export function asCriterion(requirement: string): string {
  const wish = requirement
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/(?<![.;])[.;]+$/, '');
  if (!wish) return 'The requirement is implemented and demonstrably works.';
  return `${wish.charAt(0).toUpperCase()}${wish.slice(1)} — implemented, and demonstrably working when exercised.`;
}

/** A spec without criteria gets a section of them, made of what it asks for. */
export function ensureAcceptanceCriteria(content: string): string {
  if (hasAcceptanceCriteria(content)) return content;
  const items = derivedCriteria(content)
    .slice(0, MAX_DERIVED)
    .map((criterion) => `- [ ] ${criterion}\n`)
    .join('');
  return `${content}${content.endsWith('\n') ? '' : '\n'}\n## Acceptance Criteria\n\n${items}`;
}

/** From its requirements, its check boxes, its sentences or its title: the first that there are. */
function derivedCriteria(content: string): string[] {
  const { body } = splitFrontMatter(content);
  const requirements = extractRequirements(body);
  if (requirements.length > 0) return requirements.map(asCriterion);
  const boxes = itemsUnder(body, () => true).flatMap((item) => CHECK_BOX.exec(item)?.[1] ?? []);
  if (boxes.length > 0) return boxes;
  const sentences = proseUnder(body, (title) => !/^implementation files$/i.test(title));
  if (sentences.length > 0) return sentences.map(asCriterion);
  return [asCriterion(specLines(body).find(({ heading }) => heading)?.heading?.title ?? '')];
}
