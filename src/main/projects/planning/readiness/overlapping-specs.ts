import { wordsIn } from '#shared/text/words';

import { holdsPlaceholder } from '../../specs/spec-templates';
import { isAcceptanceHeading } from '../../texts/acceptance-criteria';
import { specLines } from '../../texts/spec-lines';
import type { FindingFacts } from './findings';
import type { SpecText } from './intake-sources';
import { mapInTurns } from './map-in-turns';

const WARNING_FROM = 0.82;
const BLOCKER_FROM = 0.94;

const STOP_WORDS = new Set(
  'the and for with that this from into must should will shall using use create implement project specification requirements'.split(
    ' ',
  ),
);

/** Who has so many copies need not read of each pair. */
const MAX_FINDINGS = 500;

/** Specs that say nearly the same, and so would be built twice. Starter text says nothing yet. */
export async function overlappingSpecs(specs: readonly SpecText[]): Promise<FindingFacts[]> {
  const written = specs.filter(({ content }) => !holdsPlaceholder('spec', content));
  const texts = rareWordsFirst(await mapInTurns(written, ({ content }) => wordsOf(content)));
  const pairs = await similarPairs(texts);
  return pairs.slice(0, MAX_FINDINGS).flatMap(([one, other, similarity]) => {
    const [first, second] = [written[one], written[other]];
    return first && second ? [describe(first, second, similarity)] : [];
  });
}

/** Sections that a spec gets by itself, and so say much the same in each. */
const isAddedSection = (title: string): boolean =>
  isAcceptanceHeading(title) || /^implementation files$/i.test(title);

/** The words of what a spec asks for, without what stands in code blocks. Often only a number differs. */
function wordsOf(content: string): Set<string> {
  const lines = specLines(content.replace(/```[^]*?```/g, ' '));
  let isAdded = false;
  const own = lines.filter(({ heading }) => {
    if (heading) isAdded = isAddedSection(heading.title);
    return !isAdded;
  });
  const saysMore = own.some(({ heading, text }) => !heading && text.trim());
  const text = (saysMore ? own : lines).map((line) => line.text).join('\n');
  return new Set(wordsIn(text).filter((word) => !STOP_WORDS.has(word)));
}

/** The words of a text by their ranks, the rarest of all texts first. */
type Words = Uint32Array;

function rareWordsFirst(texts: readonly ReadonlySet<string>[]): Words[] {
  const uses = new Map<string, number>();
  for (const words of texts) for (const word of words) uses.set(word, (uses.get(word) ?? 0) + 1);
  const order = [...uses].sort(([, one], [, other]) => one - other);
  const ranks = new Map(order.map(([word], rank) => [word, rank]));
  return texts.map((words) => Uint32Array.from(words, (word) => ranks.get(word) ?? 0).sort());
}

/**
 * The places of texts that have most of their words in common. Two such texts also share one of their
 * rarest words, so only those that do are compared: 500 specs have 125,000 pairs.
 */
async function similarPairs(
  texts: readonly Words[],
): Promise<(readonly [one: number, other: number, similarity: number])[]> {
  const users = new Map<number, number[]>();
  const pairs = await mapInTurns(texts, (words, place) => {
    const earlier = new Set<number>();
    for (const word of words.slice(0, words.length - Math.floor(WARNING_FROM * words.length) + 1)) {
      const known = users.get(word);
      for (const each of known ?? []) earlier.add(each);
      if (known) known.push(place);
      else users.set(word, [place]);
    }
    const own = new Set(words);
    return [...earlier]
      .sort((one, other) => one - other)
      .map((each) => [each, place, similarityOf(texts[each] ?? words, own)] as const)
      .filter(([, , similarity]) => similarity >= WARNING_FROM);
  });
  return pairs.flat();
}

/** The part of all words of two texts that both have. */
function similarityOf(one: Words, other: ReadonlySet<number>): number {
  const common = one.filter((word) => other.has(word)).length;
  return common / (one.length + other.size - common);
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
