import type { KnowledgeHit } from '#shared/records/knowledge';

import { withoutPlace } from './chunk-file';

/** Of one context for a prompt, in characters. */
const BUDGET = 10_000;
/** Passages that share more of their words than this say the same. */
const NEAR_DUPLICATE = 0.82;

/** The passages as Markdown for a prompt, without those that repeat an earlier one. */
export function renderRagContext(hits: readonly KnowledgeHit[]): string {
  const blocks: string[] = [];
  const taken: ReadonlySet<string>[] = [];
  let used = 0;
  for (const { title, content } of hits) {
    const words = wordsOf(withoutPlace(content));
    if (taken.some((other) => similarity(words, other) >= NEAR_DUPLICATE)) continue;
    const block = `### ${title}\n${content}`;
    if (used + block.length > BUDGET) break;
    used += block.length;
    taken.push(words);
    blocks.push(block);
  }
  return blocks.join('\n\n');
}

const wordsOf = (text: string): ReadonlySet<string> =>
  new Set(text.toLowerCase().match(/[\p{L}\p{N}][\p{L}\p{N}_-]+/gu));

/** The share of words that both have. */
function similarity(one: ReadonlySet<string>, other: ReadonlySet<string>): number {
  const all = one.union(other).size;
  return all === 0 ? 0 : one.intersection(other).size / all;
}
