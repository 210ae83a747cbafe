/** Languages that write without spaces between their words. */
const UNSPACED =
  /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]/u;
/** Each of their signs is a syllable at least. */
const SYLLABLES = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}]/u;

const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' });

/** The words and numbers of a text in any script, in lower case. */
export function* wordsIn(text: string): Generator<string, void> {
  for (const [run] of text.toLowerCase().matchAll(/[\p{L}\p{M}\p{N}]+/gu)) {
    if (isUnspaced(run)) for (const { segment } of segmenter.segment(run)) yield segment;
    else yield run;
  }
}

/** The same for a name from a program: "unitPrice" has two. */
export const wordsInName = (name: string): Generator<string, void> =>
  wordsIn(name.replace(/(\p{Ll}|\d)(\p{Lu})/gu, '$1 $2'));

export const isUnspaced = (text: string): boolean => UNSPACED.test(text);

/** Whether a word has so many letters. Where signs are syllables, two are enough. */
export const isLongWord = (word: string, letters: number): boolean =>
  word.length >= (SYLLABLES.test(word) ? 2 : letters);
