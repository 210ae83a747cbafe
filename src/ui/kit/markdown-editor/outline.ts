/** A heading of a Markdown text. */
export interface OutlineEntry {
  readonly level: number;
  /** Without the signs of bold, italic and code. */
  readonly text: string;
  /** From 1. */
  readonly line: number;
  /** A key made of the text. */
  readonly id: string;
}

export interface DocumentStats {
  readonly words: number;
  readonly characters: number;
  readonly lines: number;
  readonly readingTimeMinutes: number;
  readonly headingsCount: number;
}

const WORDS_A_MINUTE = 200;
const NOTHING: DocumentStats = {
  words: 0,
  characters: 0,
  lines: 0,
  readingTimeMinutes: 0,
  headingsCount: 0,
};

/** The headings in their order. What stands in a block of code is none. */
export function extractHeadings(text: string): OutlineEntry[] {
  const entries: OutlineEntry[] = [];
  let isCode = false;
  for (const [index, line] of linesOf(text).entries()) {
    const trimmed = line.trim();
    if (trimmed.startsWith('```')) isCode = !isCode;
    const [, signs = '', title = ''] = (!isCode && /^(#{1,6})\s+(.+)$/.exec(trimmed)) || [];
    if (!signs) continue;
    const plain = title.replaceAll(/[*_~`]/g, '').trim();
    const id = idOf(plain) || `heading-${index + 1}`;
    entries.push({ level: signs.length, text: plain, line: index + 1, id });
  }
  return entries;
}

const idOf = (text: string): string =>
  text
    .toLowerCase()
    .replaceAll(/[^\w\s-]/g, '')
    .replaceAll(/\s+/g, '-');

export function computeDocumentStats(text: string): DocumentStats {
  if (!text.trim()) return NOTHING;
  const words = text.match(/\b[\w'-]+\b/g)?.length ?? 0;
  return {
    words,
    characters: text.length,
    lines: linesOf(text).length,
    readingTimeMinutes: Math.max(1, Math.ceil(words / WORDS_A_MINUTE)),
    headingsCount: extractHeadings(text).length,
  };
}

const linesOf = (text: string): string[] => text.split(/\r?\n/);
