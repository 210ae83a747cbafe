/*
 * Turns a document's source into a flat list of typed blocks. JSON is indented and kept line by
 * line as plain paragraphs, while other text has each line matched on its own as a heading, a list
 * item or a paragraph, so no block spans two lines.
 */
import { indentJson } from '#shared/text/html-document';
import { INLINE_MARKS } from '#shared/text/inline-marks';
import { printableText } from '#node/printable-text';
import type { DocumentSource } from '#shared/worker-calls/document';

import { textOf } from './source-text';

export interface DocumentBlock {
  readonly type: 'h1' | 'h2' | 'h3' | 'li' | 'p';
  readonly text: string;
}

/** The headings, list items and paragraphs of a text. Its title comes first, as a heading. */
export function toBlocks(source: DocumentSource): DocumentBlock[] {
  if (source.sourceFormat === 'json') {
    return indentJson(printableText(source.content))
      .split('\n')
      .map((text) => ({ type: 'p', text }));
  }
  const title: DocumentBlock[] = source.title
    ? [{ type: 'h1', text: printableText(source.title) }]
    : [];
  const lines = textOf(source).split(/\r?\n/);
  return title.concat(lines.flatMap((line) => readLine(line.trimEnd()) ?? []));
}

function readLine(line: string): DocumentBlock | undefined {
  // "## Costs" gives an h2 with the text "Costs". Four to six marks end up as h3 too, the deepest
  // heading a block can have.
  const [, marks, heading] = /^(#{1,6})\s+(.*)$/.exec(line) ?? [];
  if (marks && heading !== undefined) {
    const type = marks.length === 1 ? 'h1' : marks.length === 2 ? 'h2' : 'h3';
    return { type, text: inlineText(heading) };
  }
  // Indentation and numbers are dropped: "  3. Pay" becomes a plain item "Pay".
  const [, item] = /^\s*(?:[-*+]|\d+\.)\s+(.*)$/.exec(line) ?? [];
  if (item !== undefined) return { type: 'li', text: inlineText(item) };
  // An empty line gives nothing, and `toBlocks` leaves it out.
  return line ? { type: 'p', text: inlineText(line) } : undefined;
}

/** A line without its Markdown marks. Of a link, the label stays. */
const inlineText = (line: string) =>
  Object.values(INLINE_MARKS).reduce((text, mark) => text.replace(mark, '$1'), line);
