import type { KnowledgeHit } from '#shared/records/knowledge';

import { withoutPlace } from './chunk-file';

/** Of one context for a prompt, in characters. */
const BUDGET = 10_000;
/** Passages that share more of their words than this say the same. */
const NEAR_DUPLICATE = 0.82;

/**
 * The passages as Markdown for a prompt, without those that repeat an earlier one. A number that the
 * earlier one lacks is news: the reports of two months may differ in nothing else.
 */
export function renderRagContext(hits: readonly KnowledgeHit[]): string {
  const blocks: string[] = [];
  const taken: Wording[] = [];
  let used = 0;
  for (const { title, content } of hits) {
    const wording = wordingOf(withoutPlace(content));
    if (taken.some((other) => repeats(wording, other))) continue;
    const block = `### ${title}\n${content}`;
    if (used + block.length > BUDGET) break;
    used += block.length;
    taken.push(wording);
    blocks.push(block);
  }
  return blocks.join('\n\n');
}

interface Wording {
  readonly words: ReadonlySet<string>;
  readonly numbers: ReadonlySet<string>;
}

const wordingOf = (text: string): Wording => ({
  words: new Set(text.toLowerCase().match(/[\p{L}\p{N}][\p{L}\p{N}_-]+/gu)),
  numbers: new Set(text.match(/\p{N}+(?:[.,:]\p{N}+)*/gu)),
});

const repeats = (one: Wording, other: Wording): boolean =>
  one.numbers.isSubsetOf(other.numbers) && similarity(one.words, other.words) >= NEAR_DUPLICATE;

/** The share of words that both have. */
function similarity(one: ReadonlySet<string>, other: ReadonlySet<string>): number {
  const all = one.union(other).size;
  return all === 0 ? 0 : one.intersection(other).size / all;
}
