/** A line of a spec, and what Markdown takes it for. */
export interface SpecLine {
  readonly text: string;
  /** Where it begins in the whole text. */
  readonly start: number;
  /** Of a heading: how many number signs it has, and the words behind them. */
  readonly heading?: { readonly level: number; readonly title: string };
  /** Of a line in a code block: the language that stands behind the opening fence. */
  readonly code?: string;
}

const FENCE = /^\s*(`{3,}|~{3,})([^`]*)$/;
const HEADING = /^ {0,3}(#{1,6})\s+(.*)$/;

/** Number signs within a code block are comments, and no headings. */
export function specLines(content: string): SpecLine[] {
  const lines: SpecLine[] = [];
  const texts = content.split('\n');
  const findEnd = fenceEnds(texts);
  let start = 0;
  let blockEnd = -1;
  let code = '';
  for (const [index, withReturn] of texts.entries()) {
    const text = withReturn.replace(/\r$/, '');
    if (index < blockEnd) {
      lines.push({ text, start, code });
    } else {
      const [, marks = '', language = ''] = FENCE.exec(text) ?? [];
      // The closing fence opens nothing.
      if (marks && index !== blockEnd) {
        blockEnd = findEnd(index, marks);
        code = language.trim().toLowerCase();
      }
      const [, signs, title] = HEADING.exec(text) ?? [];
      lines.push(
        signs && title !== undefined
          ? { text, start, heading: { level: signs.length, title: title.trim() } }
          : { text, start },
      );
    }
    start += withReturn.length + 1;
  }
  return lines;
}

/** Finds the line that closes a fence; -1 for a fence that somebody forgot to close: it hides nothing. */
function fenceEnds(texts: readonly string[]): (opening: number, marks: string) => number {
  /** By its sign: the shortest fence that is known to have no end. */
  const endless = new Map<string, number>();
  return (opening, marks) => {
    const sign = marks.charAt(0);
    if (marks.length >= (endless.get(sign) ?? Infinity)) return -1;
    for (let index = opening + 1; index < texts.length; index++) {
      const line = texts[index]?.trim() ?? '';
      if (line.length >= marks.length && line === sign.repeat(line.length)) return index;
    }
    endless.set(sign, marks.length);
    return -1;
  };
}

const BULLET = /^\s*(?:[-*+] |\d+[.)]\s+)(.+)$/;

/** What a list item says; undefined for other lines. */
export const itemText = (line: string): string | undefined =>
  BULLET.exec(line)?.[1]?.trim() || undefined;
