import type { SpecText } from './compile-intake';
import type { FindingFacts } from './findings';

const WARNING_FROM = 0.82;
const BLOCKER_FROM = 0.94;

const STOP_WORDS = new Set(
  'the and for with that this from into must should will shall using use create implement project specification requirements'.split(
    ' ',
  ),
);

/** Specs that say nearly the same, and so would be built twice. */
export function overlappingSpecs(specs: readonly SpecText[]): FindingFacts[] {
  const texts = rareWordsFirst(specs.map(({ content }) => wordsOf(content)));
  return specs.flatMap((first, place) =>
    specs.slice(place + 1).flatMap((second, distance) => {
      const similarity = similarityOf(texts[place], texts[place + 1 + distance]);
      return similarity < WARNING_FROM ? [] : [describe(first, second, similarity)];
    }),
  );
}

/** Without what stands in code blocks. */
const wordsOf = (content: string): Set<string> =>
  new Set(
    content
      .toLowerCase()
      .replace(/```[^]*?```/g, ' ')
      .match(/[a-z0-9_]{3,}/g)
      ?.filter((word) => !STOP_WORDS.has(word)),
  );

/** With the words that few specs have in front, two texts soon show that they differ. */
function rareWordsFirst(texts: readonly ReadonlySet<string>[]): ReadonlySet<string>[] {
  const uses = new Map<string, number>();
  for (const words of texts) for (const word of words) uses.set(word, (uses.get(word) ?? 0) + 1);
  const usesOf = (word: string) => uses.get(word) ?? 0;
  return texts.map(
    (words) => new Set([...words].sort((one, other) => usesOf(one) - usesOf(other))),
  );
}

/**
 * The part of all words of two texts that both have. It gives up at 0 as soon as that part is too
 * small to matter: a project of 500 specs has 125,000 pairs.
 */
function similarityOf(
  one: ReadonlySet<string> = new Set(),
  other: ReadonlySet<string> = new Set(),
): number {
  const [fewer, more] = one.size < other.size ? [one, other] : [other, one];
  const all = fewer.size + more.size;
  // Rounded down, so that no pair at the very limit is lost.
  const needed = Math.floor((WARNING_FROM * all) / (1 + WARNING_FROM));
  let missing = 0;
  for (const word of fewer) {
    if (!more.has(word)) missing++;
    if (fewer.size - missing < needed) return 0;
  }
  const common = fewer.size - missing;
  return common === 0 ? 0 : common / (all - common);
}

const describe = (first: SpecText, second: SpecText, similarity: number): FindingFacts => ({
  category: 'duplicate_specification',
  severity: similarity >= BLOCKER_FROM ? 'blocker' : 'warning',
  title: `Overlapping specifications: ${first.spec.title} / ${second.spec.title}`,
  detail: `Normalized requirement similarity is ${Math.round(similarity * 100)}%. Independent implementation may duplicate or conflict.`,
  recommendation: 'Merge the specifications or clarify distinct ownership and acceptance criteria.',
  specIds: [first.spec.id, second.spec.id],
  sources: [first.spec.fileName, second.spec.fileName],
});
