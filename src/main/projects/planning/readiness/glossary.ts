/*
 * Collects capitalised names from all specs and lists which specs use each. Names are counted once
 * per spec, then sorted by that count and cut to the limit.
 */
import type { ProjectIntakeContract } from '#shared/projects/readiness';

import type { SpecText } from './intake-sources';

/**
 * One to four capitalised words in a row, each of at least two characters. The gap may be a line
 * break, which is why buildGlossary turns any run of blanks into one space.
 */
const NAMES = /\b[A-Z][A-Za-z0-9]+(?:\s+[A-Z][A-Za-z0-9]+){0,3}\b/g;
/** The headings of specs, and how sentences begin. */
const NO_TERM = /^Requirement|Goal|Testing|Acceptance|The|This$|^(?:Implementation Files|Notes)$/;
const SHORTEST_TERM = 4;
const MAX_TERMS = 100;

const alphabetically = new Intl.Collator().compare;

/** What the specs give a name to, those of most specs first. */
export function buildGlossary(specs: readonly SpecText[]): ProjectIntakeContract['glossary'] {
  const users = new Map<string, string[]>();
  for (const { spec, content } of specs) {
    const terms = content.match(NAMES)?.map((term) => term.replace(/\s+/g, ' ')) ?? [];
    // The set keeps a spec from being entered twice for a name it repeats: ten mentions in one
    // spec are one occurrence.
    for (const term of new Set(terms)) {
      if (term.length < SHORTEST_TERM || NO_TERM.test(term)) continue;
      const ids = users.get(term);
      if (ids) ids.push(spec.id);
      else users.set(term, [spec.id]);
    }
  }
  // Sorting comes before the cut, so what falls away beyond the limit are the names of the fewest
  // specs.
  return [...users]
    .map(([term, specIds]) => ({ term, occurrences: specIds.length, specIds }))
    .sort(
      (one, other) => other.occurrences - one.occurrences || alphabetically(one.term, other.term),
    )
    .slice(0, MAX_TERMS);
}
