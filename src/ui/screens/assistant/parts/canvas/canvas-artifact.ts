import { extractHeadings } from '../../../../kit/markdown-editor/outline';
import { htmlDocumentTitle } from '../../../../kit/result/html-document';
import type { ArtifactType } from './canvas-document';

/** A page or a document that an answer holds, with what is said around it. */
export interface CanvasArtifact {
  readonly type: ArtifactType;
  readonly source: string;
  readonly title: string;
  readonly leadingText?: string;
  readonly trailingText?: string;
}

const TYPES: Readonly<Record<string, ArtifactType>> = {
  html: 'html',
  htm: 'html',
  svg: 'html',
  markdown: 'markdown',
  md: 'markdown',
};
const FENCE = /^ {0,3}(`{3,})[ \t]*([\w+-]*)/;
const SHORTEST_DOCUMENT = 16;
/** An answer with a heading or two is still an answer. */
const HEADINGS = { withTitle: 3, withoutTitle: 4 };

export const findCanvas = (reply: string): CanvasArtifact | undefined =>
  detectCanvasBlock(reply) ?? detectMarkdownCanvas(reply);

/** The first block of code that is a page or a document. */
export function detectCanvasBlock(reply: string): CanvasArtifact | undefined {
  const lines = reply.split('\n');
  for (let start = 0; start < lines.length; start++) {
    const fence = fenceOf(lines[start]);
    if (!fence) continue;
    const type = Object.hasOwn(TYPES, fence.language) ? TYPES[fence.language] : undefined;
    const end = endOfBlock(lines, start, fence.marks, type === 'markdown');
    // Half a page is none.
    if (end === -1) return undefined;
    if (type) {
      const source = textOf(lines, start + 1, end);
      const title = type === 'html' ? htmlDocumentTitle(source) : markdownTitle(source);
      const around = [textOf(lines, 0, start), textOf(lines, end + 1)] as const;
      return source ? artifact({ type, source, title }, ...around) : undefined;
    }
    start = end;
  }
  return undefined;
}

/** An answer that is a document, or ends with one. */
export function detectMarkdownCanvas(reply: string): CanvasArtifact | undefined {
  const headings = extractHeadings(reply);
  const lines = reply.split('\n');
  const first = headings.findIndex(({ level }) => level === 1);
  const title = headings[first];
  if (title && headings.length - first >= HEADINGS.withTitle) {
    const source = textOf(lines, title.line - 1);
    if (source.includes('\n') && source.length >= SHORTEST_DOCUMENT) {
      const before = textOf(lines, 0, title.line - 1);
      return artifact({ type: 'markdown', source, title: title.text }, before, '');
    }
  }
  const looksLikeDocument = /^\s*#/.test(reply) && headings.length >= HEADINGS.withoutTitle;
  const hasParts = /^(?:```|[-*+] |\d+\. )/m.test(reply);
  return looksLikeDocument && hasParts
    ? { type: 'markdown', source: reply.trim(), title: 'Markdown' }
    : undefined;
}

/** The answer with another text in its canvas, in which the same canvas is found again. */
export function replyWithCanvas(found: CanvasArtifact, source: string): string {
  const { type, leadingText, trailingText } = found;
  const marks = (source.match(/`{3,}/g) ?? []).map(({ length }) => length);
  const fence = '`'.repeat(Math.max(2, ...marks) + 1);
  const block = `${fence}${type}\n${source}\n${fence}`;
  return [leadingText, block, trailingText].filter(Boolean).join('\n\n');
}

function fenceOf(line = ''): { marks: number; language: string } | undefined {
  const [, marks, language = ''] = FENCE.exec(line) ?? [];
  return marks ? { marks: marks.length, language: language.toLowerCase() } : undefined;
}

/** A document has blocks of its own: those that name their language are followed to their end. */
function endOfBlock(
  lines: readonly string[],
  start: number,
  marks: number,
  holdsBlocks: boolean,
): number {
  let depth = 0;
  for (let index = start + 1; index < lines.length; index++) {
    const fence = fenceOf(lines[index]);
    if (!fence || fence.marks < marks) continue;
    if (fence.language) depth += holdsBlocks ? 1 : 0;
    else if (depth > 0) depth--;
    else return index;
  }
  return -1;
}

const markdownTitle = (source: string): string => extractHeadings(source)[0]?.text || 'Markdown';

const textOf = (lines: readonly string[], from: number, to?: number): string =>
  lines.slice(from, to).join('\n').trim();

const artifact = (
  found: CanvasArtifact,
  leadingText: string,
  trailingText: string,
): CanvasArtifact => ({
  ...found,
  ...(leadingText && { leadingText }),
  ...(trailingText && { trailingText }),
});
