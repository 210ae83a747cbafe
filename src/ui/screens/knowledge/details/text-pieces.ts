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

const PLACE = /^\[source: .*, chunk: \d+\]\n/gm;

/** Passages of files begin with a line that tells models their place. People read on without it. */
export const withoutPlaces = (text: string): string => text.replace(PLACE, '');

/** What a passage repeats of the one before it is about so long, in characters. */
const REPEATED = { least: 150, most: 180 };

/** The text of a document as it was before it was cut into passages. */
export function wholeText(content: string): string {
  // A first line keeps its indentation.
  const passages = content.split(PLACE).map((passage) => passage.replace(/^\n+/, '').trimEnd());
  return passages
    .map((passage, at) => passage.slice(repeatedLength(passages[at - 1] ?? '', passage)))
    .filter(Boolean)
    .join('\n\n');
}

function repeatedLength(before: string, passage: string): number {
  let end = passage.lastIndexOf('\n\n', REPEATED.most);
  while (end > 0) {
    const start = passage.slice(0, end);
    if ((end >= REPEATED.least && before.endsWith(start)) || before === start) return end + 2;
    end = passage.lastIndexOf('\n\n', end - 1);
  }
  return 0;
}
