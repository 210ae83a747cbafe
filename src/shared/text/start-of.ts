/** Longer than any character that people see as one. */
const LONGEST_CHARACTER = 64;

const characters = new Intl.Segmenter();

/** The last place up to `at` that is not inside a character. */
export function characterStart(text: string, at: number): number {
  if (at <= 0 || at >= text.length) return at;
  const from = Math.max(0, at - LONGEST_CHARACTER);
  const near = text.slice(from, at + LONGEST_CHARACTER);
  const start = from + (characters.segment(near).containing(at - from)?.index ?? 0);
  return start > from || from === 0 ? start : at;
}

/** The beginning of a text, at most so long. It never ends with half an emoji. */
export const startOf = (text: string, length: number): string =>
  text.slice(0, characterStart(text, length));

/** The end of a text, about so long. It never begins with half an emoji. */
export const endOf = (text: string, length: number): string =>
  text.slice(characterStart(text, Math.max(0, text.length - length)));

/** The text, or where that is longer, its beginning with "…". */
export const shortened = (text: string, length: number): string =>
  text.length > length ? `${startOf(text, length - 1)}…` : text;
