import { isUnspaced, wordsIn } from '#shared/text/words';

/** Words that tell nothing of what a question is about. */
const STOPWORDS = new Set(
  'the a an and or of to in for on with is are be this that it as at by from your you we our can will into more'.split(
    ' ',
  ),
);

/** A question may be a whole prompt. */
const MOST_WORDS = 64;

/** The words to look for, each once. Empty when none of them says anything. */
export function questionWords(question: string, word = /[\p{L}\p{M}\p{N}]+/gu): string[] {
  const words = new Set<string>();
  for (const [found] of question.toLowerCase().matchAll(word)) {
    if (!STOPWORDS.has(found)) words.add(found);
    if (words.size === MOST_WORDS) break;
  }
  return [...words];
}

/** One letter alone, which is hardly ever a word outside of Chinese. */
const PARTICLE = /^[^\p{sc=Han}]$/u;
/** Each of them is looked for in every text. */
const MOST_UNSPACED_WORDS = 8;

/** The words of a question that no index of words has, because they stand in the middle of a line. */
export function unspacedWords(question: string): string[] {
  const words = new Set<string>();
  if (!isUnspaced(question)) return [];
  for (const word of wordsIn(question)) {
    if (isUnspaced(word) && !PARTICLE.test(word)) words.add(word);
    if (words.size === MOST_UNSPACED_WORDS) break;
  }
  return [...words];
}
