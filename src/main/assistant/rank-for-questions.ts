import { COMMON_WORDS } from '#shared/skills/match-skills';
import { isLongWord, isUnspaced, wordsInName } from '#shared/text/words';

/** As usual for BM25: how soon a repeated word counts no more, and how much long texts lose. */
const K1 = 1.5;
const B = 0.75;
const WEIGHT_OF_NAME = 3;

interface Described {
  readonly name: string;
  readonly description: string;
}

/**
 * The same items, those that a conversation is most likely about first. The latest question comes
 * last and counts most. Rare words count more, and long descriptions less.
 */
export function rankForQuestions<Item>(
  items: readonly Item[],
  describe: (item: Item) => Described,
  questions: readonly string[],
): Item[] {
  const asked = new Map<string, number>();
  for (const [age, question] of questions.toReversed().entries()) {
    for (const word of stemsIn(question)) if (!asked.has(word)) asked.set(word, 0.5 ** age);
  }
  const texts = items.map((item) => {
    const { name, description } = describe(item);
    const inName = stemsIn(name);
    const words = stemsIn(description);
    const counts = new Map<string, number>();
    const count = (word: string, times: number) =>
      asked.has(word) && counts.set(word, (counts.get(word) ?? 0) + times);
    for (const word of inName) count(word, WEIGHT_OF_NAME);
    for (const word of words) count(word, 1);
    const known = inName.filter((word) => asked.has(word)).length / (inName.length || 1);
    return { item, counts, known, length: WEIGHT_OF_NAME * inName.length + words.length };
  });
  const average = texts.reduce((sum, { length }) => sum + length, 0) / texts.length || 1;
  const weights = new Map(
    Array.from(asked, ([word, weight]) => {
      const having = texts.filter(({ counts }) => counts.has(word)).length;
      const rarity = Math.log(1 + (texts.length - having + 0.5) / (having + 0.5));
      return [word, weight * rarity];
    }),
  );
  const scoreOf = ({ counts, known, length }: (typeof texts)[number]) => {
    let score = 0;
    for (const [word, count] of counts) {
      const saturation = K1 * (1 - B + (B * length) / average);
      score += ((weights.get(word) ?? 0) * count * (K1 + 1)) / (count + saturation);
    }
    // Of two tools that fit, the one that does nothing else comes first.
    return score * (1 + known);
  };
  return texts
    .map((text) => ({ item: text.item, score: scoreOf(text) }))
    .sort((one, other) => other.score - one.score)
    .map(({ item }) => item);
}

/** The words of a text without their endings. "listOpen_invoices" has three. */
const stemsIn = (text: string): string[] =>
  [...wordsInName(text)].filter((word) => isLongWord(word, 3) && !COMMON_WORDS.has(word)).map(stem);

/** "Issue" and "issues", "repository" and "repositories" have the same. */
function stem(word: string): string {
  if (!/^[a-z]+$/.test(word)) return isUnspaced(word) ? word : word.slice(0, 5);
  const short = word.replace(/(?:ies|y)$/, 'i').replace(/(?:ings?|ed|es|s|e)$/, '');
  return short.length >= 3 ? short : word;
}
