import { characterStart } from '#shared/text/start-of';

/** Where a text is cut, the best place first. Each pattern ends where the next piece begins. */
const BREAKS = [/\n/g, /[.!?](?:\s+)|[。！？]/g, /\s+/g];

/** Cuts a text into pieces of at most `limit`, at the ends of lines, sentences or words if it can. */
export function cutText(text: string, limit: number): string[] {
  const pieces: string[] = [];
  let start = 0;
  while (text.length - start > limit) {
    const end = start + cutPlace(text.slice(start, start + limit), text, start);
    pieces.push(text.slice(start, end));
    start = end;
  }
  pieces.push(text.slice(start));
  return pieces.map((piece) => piece.replace(/^\n+|\s+$/g, '')).filter(Boolean);
}

/** Half of the limit at least is used: a break further up would make too many pieces. */
function cutPlace(piece: string, text: string, start: number): number {
  for (const pattern of BREAKS) {
    let last = 0;
    for (const { index, 0: found } of piece.matchAll(pattern)) last = index + found.length;
    if (last > piece.length / 2) return last;
  }
  // A limit may be shorter than a character.
  return characterStart(text, start + piece.length) - start || piece.length;
}

/** Without empty lines around it. Its first line keeps its indentation, which may say what it belongs to. */
export const withoutEmptyEnds = (text: string): string =>
  text.replace(/^(?:[^\S\n]*\n)+/, '').trimEnd();
