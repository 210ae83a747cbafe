/*
 * Reduces each rule to a subject and to whether it forbids that subject, then reports pairs with
 * equal subjects and opposite wishes. Subjects must be equal word for word, so rules that say the
 * same in other words are not matched.
 */
import type { IntakeRule } from './intake-sources';
import type { FindingFacts } from './findings';

/**
 * Apostrophes have become blanks before this is used, hence "don t".
 */
const DENIALS = 'do not|don t|must not|never|no|disable|avoid|forbid';
/**
 * Without the g flag, as test would otherwise remember its place from one rule to the next.
 */
const DENIAL = new RegExp(`\\b(?:${DENIALS})\\b`);
/** What says only that a rule wants something, or wants it not. */
const DEMANDS = new RegExp(
  `\\b(?:${DENIALS}|must|always|use|enable|require|enforce|prefer|should)\\b`,
  'g',
);
const SHORTEST_SUBJECT = 4;

/** Rules that want the opposite of the same thing. */
export function guidanceConflicts(rules: readonly IntakeRule[]): FindingFacts[] {
  const wishes = rules.map(readWish).filter(({ subject }) => subject.length >= SHORTEST_SUBJECT);
  // Each rule is compared only with those after it, so a pair is reported once.
  return wishes.flatMap((first, place) =>
    wishes
      .slice(place + 1)
      .filter(({ subject, isDenial }) => subject === first.subject && isDenial !== first.isDenial)
      .map((second): FindingFacts => ({
        category: 'guidance_conflict',
        severity: 'blocker',
        title: 'Conflicting project guardrails',
        detail: `“${first.rule.text}” conflicts with “${second.rule.text}”.`,
        recommendation: 'Remove one rule or rewrite both with explicit scope and precedence.',
        specIds: [],
        sources: [first.rule.source, second.rule.source],
      })),
  );
}

function readWish(rule: IntakeRule) {
  // "Always use tabs." and "Don't use tabs" both end with the subject "tabs", and only the second
  // is a denial, so they conflict.
  const text = oneSpaced(rule.text.toLowerCase().replace(/[^a-z0-9\s_-]/g, ' '));
  return { rule, isDenial: DENIAL.test(text), subject: oneSpaced(text.replace(DEMANDS, ' ')) };
}

const oneSpaced = (text: string): string => text.replace(/\s+/g, ' ').trim();
