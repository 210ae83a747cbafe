const LENGTH = 4000;

/** Cuts a long text at line ends, for the window to draw only the pieces that are in view. */
export function textPieces(text: string): string[] {
  const pieces: string[] = [];
  let start = 0;
  while (text.length - start > LENGTH) {
    const end = text.indexOf('\n', start + LENGTH);
    if (end === -1) break;
    pieces.push(text.slice(start, end));
    start = end + 1;
  }
  return [...pieces, text.slice(start)];
}

/** Passages of files begin with a line that tells models their place. People read on without it. */
export const withoutPlaces = (text: string): string =>
  text.replace(/^\[source: .*, chunk: \d+\]\n/gm, '');
