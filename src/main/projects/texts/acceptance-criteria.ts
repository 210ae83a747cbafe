import { itemText, specLines } from './spec-lines';

const ACCEPTANCE = /acceptance|definition of done|testing requirements/i;
const REQUIREMENTS = /\brequirements?\b/i;

const MAX_ITEMS = 100;
const MAX_CRITERION_LENGTH = 2000;
const MAX_DERIVED = 12;

export const isAcceptanceHeading = (title: string): boolean => ACCEPTANCE.test(title);
export const isRequirementsHeading = (title: string): boolean => REQUIREMENTS.test(title);

/** How anybody can tell that a spec is done. */
export const extractAcceptanceCriteria = (content: string): string[] =>
  itemsUnder(content, isAcceptanceHeading).map((item) => item.slice(0, MAX_CRITERION_LENGTH));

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

export function asCriterion(requirement: string): string {
  const wish = requirement
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/(?<![.;])[.;]+$/, '');
  if (!wish) return 'The requirement is implemented and demonstrably works.';
  return `${wish.charAt(0).toUpperCase()}${wish.slice(1)} — implemented, and demonstrably working when exercised.`;
}

const TO_FILL_IN = [
  'Replace this with a checkable outcome: what must be true for this spec to be done?',
  'Replace this with how someone would verify it (a command to run, a response to see).',
];

/** A spec without criteria gets a section of them, made of its requirements. */
export function ensureAcceptanceCriteria(content: string): string {
  if (hasAcceptanceCriteria(content)) return content;
  const derived = extractRequirements(content).slice(0, MAX_DERIVED).map(asCriterion);
  const criteria = derived.length > 0 ? derived : TO_FILL_IN;
  const items = criteria.map((criterion) => `- [ ] ${criterion}\n`).join('');
  return `${content}${content.endsWith('\n') ? '' : '\n'}\n## Acceptance Criteria\n\n${items}`;
}
